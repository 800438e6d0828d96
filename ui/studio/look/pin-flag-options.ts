/** What a pin flag's look offers to choose from. */
import {
  PinFlagColorMode,
  PinFlagPattern,
  PinStickPattern,
} from '../../../course/catalogs/look/pin-flag-look'
import type { SelectOption } from '../../kit/select-options'

export const flagColourModeOptions: readonly SelectOption[] = [
  { value: PinFlagColorMode.PinPosition, label: 'By pin position (front, middle, back)' },
  { value: PinFlagColorMode.Single, label: 'One colour' },
]

export const flagPatternOptions: readonly SelectOption[] = [
  { value: PinFlagPattern.Solid, label: 'Plain' },
  { value: PinFlagPattern.Checkerboard, label: 'Checkered' },
  { value: PinFlagPattern.HorizontalStripes, label: 'Horizontal stripes' },
  { value: PinFlagPattern.VerticalStripes, label: 'Vertical stripes' },
  { value: PinFlagPattern.DiagonalStripes, label: 'Diagonal stripes' },
  { value: PinFlagPattern.Border, label: 'Border' },
]

export const flagstickPatternOptions: readonly SelectOption[] = [
  { value: PinStickPattern.Solid, label: 'One colour' },
  { value: PinStickPattern.Bands, label: 'Bands' },
  { value: PinStickPattern.Spiral, label: 'Spiral (candy cane)' },
]
