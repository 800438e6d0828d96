import type { HoleElement } from '../../../course/draft/card/hole-edits'
import type { Ring } from '../../../course/geometry/point'
import { pinPositionOnGreen } from '../../../course/layout/holes/green-measures'
import type { LocalProjection } from '../../../course/layout/holes/hole-measures'
import type { LatLon } from '../../../server/types/place'
import { nextPinDay } from './pin-choices'

/** A new pin is cut for the first free day, and knows in which part of the green it stands. */
export function newPinFields(
  at: LatLon,
  hole: { elements: readonly HoleElement[] } | undefined,
  { toMetres }: LocalProjection,
  greens: readonly Ring[],
) {
  const ofKind = (kind: HoleElement['kind']) =>
    hole?.elements.filter(one => one.kind === kind) ?? []
  const [aimPoint] = ofKind('aimPoint').map(toMetres)
  const played = { teeBoxes: ofKind('teeBox').map(toMetres), aimPoint }
  return {
    pinDay: nextPinDay(ofKind('pin')),
    pinPosition: pinPositionOnGreen(toMetres(at), played, greens),
  }
}
