/** The words and colours of a pin's day, place on the green and slope. */
import type { HoleElement } from '../../../course/draft/card/hole-edits'
import type { PinDay, PinPosition } from '../../../course/sources/golf/hole-element-move'
import type { SelectOption } from '../../kit/select-options'

export const pinDayOptions = [
  { value: 'thursday', label: 'Thursday' },
  { value: 'friday', label: 'Friday' },
  { value: 'saturday', label: 'Saturday' },
  { value: 'sunday', label: 'Sunday' },
] as const satisfies readonly (SelectOption & { value: PinDay })[]

export const pinPositionOptions = [
  { value: 'front', label: 'Front' },
  { value: 'middle', label: 'Middle' },
  { value: 'back', label: 'Back' },
] as const satisfies readonly (SelectOption & { value: PinPosition })[]

const pinColours: Readonly<Record<PinPosition, string>> = {
  front: '#ef4444',
  middle: '#ffffff',
  back: '#3b82f6',
}

export const pinColour = (position?: PinPosition) => pinColours[position ?? 'front']

/** The first day without a pin. */
export function nextPinDay(pins: readonly Pick<HoleElement, 'pinDay'>[]): PinDay {
  const free = pinDayOptions.find(({ value }) => pins.every(({ pinDay }) => pinDay !== value))
  return free?.value ?? 'thursday'
}

/** The steepest ground on which a tournament cuts a pin. */
const steepestDegrees = 3

export const slopeText = (degrees: number) => `${degrees.toFixed(1)}° slope`
export const slopeTone = (degrees: number) => (degrees > steepestDegrees ? 'steep' : 'flat')
