import type { SwingLength as Length } from '../../../server/types/stats'

export const SwingLength = {
  Quarter: 'quarter',
  Half: 'half',
  ThreeQuarter: 'threeQuarter',
  Full: 'full',
} as const satisfies Record<string, Length>

export const swingLengths: readonly { value: Length; label: string }[] = [
  { value: SwingLength.Quarter, label: '1/4' },
  { value: SwingLength.Half, label: '1/2' },
  { value: SwingLength.ThreeQuarter, label: '3/4' },
  { value: SwingLength.Full, label: 'Full' },
]

/** Partial swings say nothing about how far a club goes. */
export const isPartialSwing = (length: string | null | undefined): boolean =>
  length !== SwingLength.Full && swingLengths.some(({ value }) => value === length)

export const swingLengthLabel = (length: string | null | undefined): string =>
  swingLengths.find(({ value }) => value === length)?.label ?? '--'
