import {
  rockSizeLimits,
  treeHeightRange,
} from '../../../../course/draft/plants/placed-object-limits'
import { NumberStepper } from '../../../editor/panels/number-stepper'
import { snapTreeHeight, treeHeightStep } from './plant-sizes'

type StepperProps = {
  label: string
  title: string
  value: number | null
  placeholder?: string
  onSet(value: number): void
}

export const TreeHeightStepper = (props: StepperProps) => (
  <NumberStepper
    compact
    unit="m"
    from={10}
    {...treeHeightRange}
    step={treeHeightStep}
    snap={snapTreeHeight}
    {...props}
  />
)

export const RockSizeStepper = (props: StepperProps & { from?: number }) => (
  <NumberStepper
    compact
    unit="m"
    min={rockSizeLimits.minDiameterM}
    max={rockSizeLimits.maxDiameterM}
    step={0.1}
    {...props}
  />
)
