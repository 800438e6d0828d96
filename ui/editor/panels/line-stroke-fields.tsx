import type { LayoutFeature } from '../../../course/layout/layout-document'
import { CompactSelect } from '../compact-select'
import { Labelled, SliderField } from './fields'

type LineCap = NonNullable<LayoutFeature['lineCap']>

const lineCaps: Readonly<Record<LineCap, string>> = {
  round: 'Round',
  butt: 'Butt',
  square: 'Square',
}

type LineStrokeFieldsProps = {
  strokeWidth: number
  lineCap: LineCap
  capTitle: string
  onWidth: (strokeWidth: number, continues: boolean) => void
  onCap: (lineCap: LineCap) => void
}

/** How wide a line is, in metres, and how it ends. */
export function LineStrokeFields({
  strokeWidth,
  lineCap,
  capTitle,
  onWidth,
  onCap,
}: LineStrokeFieldsProps) {
  return (
    <>
      <SliderField
        label="Stroke Width: "
        name="Stroke Width"
        text={strokeWidth.toFixed(1)}
        value={strokeWidth}
        min={0.5}
        max={20}
        step={0.5}
        onChange={onWidth}
      />
      <Labelled label="End Cap">
        <CompactSelect
          aria-label="End Cap"
          title={capTitle}
          value={lineCap}
          options={Object.entries(lineCaps).map(([value, label]) => ({ value, label }))}
          onChange={chosen => onCap(chosen as LineCap)}
        />
      </Labelled>
    </>
  )
}
