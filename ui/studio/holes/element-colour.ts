import type { HoleElement } from '../../../course/draft/card/hole-edits'
import { colorToHex, teeColorOf } from '../../../course/layout/holes/tee-colors'
import { pinColour } from './pin-choices'

export type TeeColours = Readonly<Record<string, string>>

export function layoutElementColour(
  { kind, label, pinPosition }: Pick<HoleElement, 'kind' | 'label' | 'pinPosition'>,
  teeColours: TeeColours = {},
): string {
  if (kind === 'pin') return pinColour(pinPosition)
  if (kind !== 'teeBox') return '#ffffff'
  return (label && teeColours[label]) || colorToHex(teeColorOf(label))
}
