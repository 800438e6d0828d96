/** The areas that a map element describes: a way is one, a relation one per outer ring. */

import { isClosedRing, type OsmElement, osmPoints } from '../../catalogs/osm-element'
import { assignHolesToOuters } from '../../geometry/hole-cutting'
import type { Projector, Ring } from '../../geometry/point'
import { attachRingOrigin } from '../document/shape-provenance'
import { projectLine } from './project-ring'
import { ringMembers } from './ring-members'

export type AreaRing = { ring: Ring; holes: Ring[] }

/**
 * Each ring is marked as coming from a polygon of this element, and for a relation also with the
 * member it was read from. Rings without points are left out, so the list can be empty.
 */
export function outerRings(element: OsmElement): Ring[] {
  if (element.type === 'way') {
    const ring = osmPoints(element.geometry)
    return ring.length > 0 ? [attachRingOrigin(ring, element, 'polygon')] : []
  }
  return ringMembers(element).flatMap(member => {
    const ring = member.role === 'outer' ? osmPoints(member.geometry) : []
    return ring.length > 0 ? [attachRingOrigin(ring, element, 'polygon', member)] : []
  })
}

/**
 * Inner rings that are not closed are dropped before the holes are shared out; outer rings are not
 * tested for that. `holesOf` is matched to `outers` by index, so neither list may be filtered or
 * sorted between the two steps.
 */
export function areaRings(element: OsmElement): AreaRing[] {
  const outers = outerRings(element)
  const holes = ringMembers(element)
    .filter(({ role }) => role === 'inner')
    .map(({ geometry }) => osmPoints(geometry))
    .filter(isClosedRing)
  const holesOf = assignHolesToOuters(outers, holes)
  return outers.map((ring, index) => ({ ring, holes: holesOf[index]! }))
}

/**
 * Gives one projected ring per hole, in the same order.
 */
export function projectHoles(holes: readonly Ring[], project: Projector): Ring[] {
  return holes.map(hole => projectLine(hole, project))
}
