/** Reads golf shapes from the elements of the map's golf layer. */

import { type OsmElement, type OsmTags, osmPoints } from '../../catalogs/osm-element'
import { elementOsmRef, osmRingSourceFor } from '../map/osm-ref'
import { ringMembers } from '../map/ring-members'
import type { GolfHole, GolfShape, GolfShapeKind, GolfShapeRing } from './golf-shape'
import { holeNumberOfRef, isShortVariantRef, parseHoleRef } from './hole-ref'

/**
 * Several values share a kind: driving ranges and practice areas become fairway, aprons become
 * fringe. A value that is neither listed here nor handled earlier in `readGolfElement` gives no
 * shape.
 */
const golfKindOfTag = new Map<string, GolfShapeKind>([
  ['tee', 'tee'],
  ['green', 'green'],
  ['fairway', 'fairway'],
  ['bunker', 'bunker'],
  ['driving_range', 'fairway'],
  ['practice', 'fairway'],
  ['rough', 'rough'],
  ['fringe', 'fringe'],
  ['apron', 'fringe'],
])

const penaltyAreaGolfValues = new Set(['water_hazard', 'lateral_water_hazard', 'penalty_area'])

/**
 * Keeps the order of the elements and drops those that give no shape. The `sourceRef` key is added
 * only when the element has a reference, so it is never present but empty.
 */
export function readGolfElements(elements: readonly OsmElement[]): GolfShape[] {
  return elements.flatMap(element => {
    const shape = readGolfElement(element)
    if (!shape) return []
    const sourceRef = elementOsmRef(element)
    return [{ ...shape, ...(sourceRef && { sourceRef }) }]
  })
}

/**
 * The order of the tests decides: `leisure=golf_course` comes first, so an element that also has a
 * `golf` tag is still read as the course's outline. Pins and holes come before the general ring
 * reading because they take only nodes and only ways.
 */
function readGolfElement(element: OsmElement): GolfShape | undefined {
  const { tags } = element
  const golf = tags?.golf
  if (tags?.leisure === 'golf_course') {
    // Inner members are not asked for, so a relation's outline consists of its outer rings alone.
    // With no usable ring there is no shape.
    const rings = ringsOf(element, ['whole', 'outer'])
    return rings.length > 0 ? { kind: 'outOfBounds', name: tags.name, rings } : undefined
  }
  if (!tags || !golf) return undefined
  if (golf === 'pin') return readPin(element)
  if (golf === 'hole') return readHole(element, tags)

  // From here on inner rings are read as well, each keeping its role, so that holes can be told
  // from outlines. The list may be empty, and the shape is still returned.
  const rings = ringsOf(element, ['whole', 'outer', 'inner'])
  if (penaltyAreaGolfValues.has(golf)) {
    // Only the exact value "yellow" gives yellow; a missing or different `penalty_area` counts as
    // red, whatever the `golf` value was.
    return {
      kind: 'waterHazard',
      rings,
      hazardType: tags.penalty_area === 'yellow' ? 'yellow' : 'red',
      mappedAsWater:
        tags.natural === 'water' || tags.landuse === 'reservoir' || tags.landuse === 'basin',
    }
  }
  if (golf === 'path' || golf === 'cartpath') {
    // With a `highway` tag it is drawn among the roads.
    return tags.highway ? undefined : { kind: 'path', rings, area: tags.area === 'yes' }
  }
  const kind = golfKindOfTag.get(golf)
  // For an unknown value `kind` is undefined and is itself the result, which `readGolfElements`
  // drops.
  if (kind !== 'tee') return kind && { kind, rings }
  // The first non-empty tag wins, since `||` also passes over empty text. With `tee=blue` and
  // `colour=white` but no `name`, the tee is called "blue".
  const name = tags.name || tags.tee || tags.colour || tags['golf:tee']
  return { kind, rings, ref: holeNumberOfRef(tags.ref), ...(name && { name: String(name) }) }
}

function readPin({ type, lon, lat }: OsmElement): GolfShape | undefined {
  // A single node goes through `osmPoints` as a list of one, so it gets the same treatment as the
  // points of a line. The coordinates are taken to be present on a node.
  const points = type === 'node' ? osmPoints([{ lon: lon!, lat: lat! }]) : []
  return points.length > 0 ? { kind: 'pin', rings: [{ role: 'whole', points }] } : undefined
}

/**
 * A hole is read only from a way with points; its line becomes one "whole" ring, and the rest of
 * the tags go into `hole`.
 */
function readHole(element: OsmElement, tags: OsmTags): GolfShape | undefined {
  const points = element.type === 'way' ? osmPoints(element.geometry) : []
  if (points.length === 0) return undefined
  const { ref, name } = tags
  const { number, designator } = parseHoleRef(ref)
  // Warns only when there is text that gave no number; a missing or blank `ref` passes quietly.
  // Either way the hole is kept, with number 0.
  if (number === null && ref?.trim()) {
    const text = JSON.stringify(ref)
    console.warn(`[osm-golf] hole way ${element.id ?? '?'}: ref ${text} names no hole number`)
  }
  // The course tags go before the designator found in `ref`, which only fills in when all three
  // are missing or empty.
  const course =
    tags['golf:course:name'] || tags['course:name'] || tags['golf:course'] || designator
  const par = parseTagInt(tags.par)
  const handicap = parseTagInt(tags.handicap)
  // Optional keys are left out rather than set to undefined. `par` and `handicap` are compared
  // with undefined, so a 0 that was read is kept, while an empty course or name is not.
  const hole: GolfHole = {
    ...(element.id !== undefined && element.id !== null && { id: String(element.id) }),
    number: number ?? 0,
    ...(isShortVariantRef(ref) && { shortVariant: true }),
    ...(par !== undefined && { par }),
    ...(handicap !== undefined && { handicap }),
    ...(course && { course }),
    ...(name && { name }),
  }
  return { kind: 'hole', rings: [{ role: 'whole', points }], hole }
}

/** The whole number at the start of the text. */
function parseTagInt(text: string | null | undefined): number | undefined {
  // Reads "4/5" as 4 and "x" or missing text as NaN, which the check below turns into undefined.
  const number = Number.parseInt(text ?? '', 10)
  // Digits without end read as infinity.
  return Number.isFinite(number) ? number : undefined
}

/**
 * A way gives one "whole" ring, whatever `roles` says; other elements give a ring per member whose
 * role is asked for. Rings without points are left out.
 */
function ringsOf(element: OsmElement, roles: GolfShapeRing['role'][]): GolfShapeRing[] {
  if (element.type === 'way') {
    const points = osmPoints(element.geometry)
    if (points.length === 0) return []
    return [{ role: 'whole', points, source: osmRingSourceFor(element) }]
  }
  return ringMembers(element).flatMap(member => {
    // "whole" is kept for ways, so a member that happens to carry that word as its role is not
    // taken. Using the entry found in `roles` also gives the role its narrow type.
    const role = roles.find(allowed => allowed !== 'whole' && allowed === member.role)
    const points = role ? osmPoints(member.geometry) : []
    return role && points.length > 0
      ? [{ role, points, source: osmRingSourceFor(element, member) }]
      : []
  })
}
