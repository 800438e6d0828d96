/** What a pin flag's look offers to choose from. */
import { pinFlagLabels } from '../../../course/catalogs/look/pin-flag-look'
import type { SelectOption } from '../../kit/select-options'

const optionsOf = (labels: Readonly<Record<string, string>>): readonly SelectOption[] =>
  Object.entries(labels).map(([value, label]) => ({ value, label }))

export const flagColourModeOptions = optionsOf(pinFlagLabels.colorMode)
export const flagPatternOptions = optionsOf(pinFlagLabels.pattern)
export const flagstickPatternOptions = optionsOf(pinFlagLabels.stickPattern)
