/** The mixes that a course or a tree area can be planted from, as choices. */
import {
  mixGroupLabels,
  regionalPlantingMixes,
} from '../../../../course/catalogs/trees/regional-planting-mixes'
import type { SelectGroup, SelectOption } from '../../../kit/select-options'
import { mixText } from './mix-entries'

export const customStyle = 'custom'

export const presetLabel = (id: string): string | undefined =>
  regionalPlantingMixes.find(mix => mix.id === id)?.label

/** The preset with just these shares. */
export const presetOfMix = (text: string | undefined) =>
  regionalPlantingMixes.find(({ mix }) => mixText(mix) === text)

export function treeStyleOptions(
  custom: Omit<SelectOption, 'value'>,
  customValue = customStyle,
): (SelectOption | SelectGroup)[] {
  const choice = ({ id, label }: { id: string; label: string }) => ({ value: id, label })
  const groups = Object.entries(mixGroupLabels).map(([id, label]) => ({
    label,
    options: regionalPlantingMixes.filter(({ group }) => group === id).map(choice),
  }))
  return [
    ...regionalPlantingMixes.filter(({ group }) => !group).map(choice),
    ...groups,
    { value: customValue, ...custom },
  ]
}
