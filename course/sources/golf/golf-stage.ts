/** Turns a course's golf shapes into its surfaces, lines and pins on the canvas. */

import { isClosedRing } from '../../catalogs/osm-element'
import { assignHolesToOuters, subtractRingsOrKeep } from '../../geometry/hole-cutting'
import type { Projector, Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { splitSelfTouchingRing } from '../../geometry/self-touching-ring'
import type { BoundaryRecord } from '../document/prepared-sources'
import {
  copyRingProvenance,
  markPredicted,
  ringCurveOf,
  setOsmRingSourceChecked,
  setRingBoundary,
  setRingCurve,
  setRingLook,
  setRingOsmRef,
  setRingShape,
  setRingTitle,
} from '../document/shape-provenance'
import type { GolfIslands, OsmGolf } from '../map/map-context'
import { isOsmRingSource } from '../map/osm-ref'
import type { GolfShape, GolfShapeRing } from './golf-shape'
import { type GolfCanvas, type RingPlacer, ringPlacer } from './place-golf-ring'

type SurfaceSlot = 'tees' | 'greens' | 'fairways' | 'bunkers' | 'roughs' | 'fringes'

/**
 * A Map rather than a plain object, because kind may be any stored string: "constructor" finds
 * nothing here.
 */
const slotOfSurface = new Map<string, SurfaceSlot>([
  ['tee', 'tees'],
  ['green', 'greens'],
  ['fairway', 'fairways'],
  ['bunker', 'bunkers'],
  ['rough', 'roughs'],
  ['fringe', 'fringes'],
])

/**
 * Makes new lists on each call, since the builder pushes into them. Fields missing here, such as
 * teePads, islands, semiRoughs and courseBoundary, appear with their first entry.
 */
export function emptyGolf(): OsmGolf {
  return {
    tees: [],
    greens: [],
    fairways: [],
    bunkers: [],
    roughs: [],
    fringes: [],
    paths: [],
    pathLines: [],
    hazards: [],
    holes: [],
    pins: [],
  }
}

/**
 * Gives each shape its own placer, because the choice between map and ground projector depends on
 * the shape. Without a canvasKey, points stored for a canvas are not used and the rings are
 * projected afresh.
 */
export function buildOsmGolf(
  shapes: readonly GolfShape[],
  project: Projector,
  projectGround: Projector = project,
  canvasKey?: string,
): OsmGolf {
  const golf = emptyGolf()
  const canvas: GolfCanvas = { project, projectGround, canvasKey }
  for (const shape of shapes) addShape(golf, shape, ringPlacer(shape, canvas))
  // Number 0 means unnumbered and sorts as 99, so 3, 0, 1 becomes 1, 3, 0. Equal numbers keep the
  // order of their shapes.
  golf.holes.sort((a, b) => (a.number || 99) - (b.number || 99))
  return golf
}

/**
 * A kind without a branch adds nothing; deepRough, desert and pineStraw are among those.
 */
function addShape(golf: OsmGolf, shape: GolfShape, placer: RingPlacer) {
  const slot = slotOfSurface.get(shape.kind)
  if (slot) addSurface(golf, slot, shape, placer)
  else if (shape.kind === 'outOfBounds') addBoundary(golf, shape, placer)
  else if (shape.kind === 'waterHazard') addHazard(golf, shape, placer)
  else if (shape.kind === 'path') addPath(golf, shape, placer)
  else if (shape.kind === 'hole') addHole(golf, shape, placer)
  else if (shape.kind === 'pin') {
    const [pin] = placer.project(shape.rings[0]?.points.slice(0, 1) ?? [])
    if (pin) golf.pins.push(pin)
  } else if (shape.kind === 'semiRough') {
    for (const points of placedRings(shape, placer).surfaces) {
      golf.semiRoughs ??= []
      golf.semiRoughs.push({ points })
    }
  }
}

/** Closed ways and outer rings, and apart from them the closed inner rings. */
function placedRings(shape: GolfShape, placer: RingPlacer, rings = shape.rings) {
  const surfaces: Ring[] = []
  const inner: Ring[] = []
  for (const ring of rings) {
    const placed = placePolygon(shape, ring, placer)
    const isClosed = isClosedRing(placed)
    // An outer ring may be open if it has three points, whereas whole and inner rings must be
    // closed. Closure is judged after placing, so a ring emptied by a bad point drops out here.
    if (ring.role === 'inner') {
      if (isClosed) inner.push(placed)
    } else if (ring.role === 'outer' ? placed.length >= 3 : isClosed) surfaces.push(placed)
  }
  return { surfaces, inner }
}

function placePolygon(shape: GolfShape, ring: GolfShapeRing, placer: RingPlacer): Ring {
  const placed = placeRing(shape, ring, placer, 'polygon')
  setRingLook(placed, shape.look)
  return shape.predicted ? markPredicted(placed) : placed
}

/**
 * Provenance is attached to the returned ring itself, so code that derives a new ring from it has
 * to copy the records over.
 */
function placeRing(
  shape: GolfShape,
  ring: GolfShapeRing,
  placer: RingPlacer,
  geometry: 'polygon' | 'line',
): Ring {
  const placed = placer.place(ring)
  // A source that is not valid could be stored but never read again.
  setOsmRingSourceChecked(placed, isOsmRingSource(ring.source) ? ring.source : null, geometry)
  // The index is looked up by identity in shape.rings. Rings that addPath has filtered keep their
  // original position this way, but a copied ring object would get -1.
  if (shape.id) {
    setRingShape(placed, {
      shapeId: shape.id,
      ring: shape.rings.indexOf(ring),
      ...(shape.origin && { origin: shape.origin }),
      ...(shape.measured === 'lidar' && { surveyed: true }),
    })
  }
  setRingCurve(placed, placer.curveOf(ring))
  return setRingTitle(placed, shape.title)
}

function addBoundary(golf: OsmGolf, shape: GolfShape, placer: RingPlacer) {
  const { origin, geometryEdited, edited, side } = shape
  // One record serves all rings of the shape. An edited map boundary without an origin gets origin
  // "osm" with edited and shaped set; one with origin "player" gets shaped alone.
  const boundary: BoundaryRecord = {
    inner: side === 'inner',
    origin: origin === 'groundTile' ? 'generated' : origin || 'osm',
    ...(geometryEdited && !origin && { edited: true }),
    ...((origin === 'player' || geometryEdited || edited) && { shaped: true }),
  }
  for (const ring of placedRings(shape, placer).surfaces) {
    golf.courseBoundary ??= []
    golf.courseBoundary.push(setRingBoundary(ring, boundary))
  }
}

function addHole(golf: OsmGolf, { hole, rings }: GolfShape, placer: RingPlacer) {
  const line = placer.project(rings[0]?.points ?? [])
  // Reads the first ring only. A single point that cannot be placed empties the line, and the hole
  // is then left out.
  if (!hole || line.length < 2) return
  const { id, number, shortVariant, par, handicap, course, name } = hole
  golf.holes.push({
    ...(id && { id }),
    number: number || 0,
    ...(shortVariant && { shortVariant }),
    par,
    handicap,
    line,
    ...(course && { course }),
    ...(name && { name }),
  })
}

function addHazard(golf: OsmGolf, shape: GolfShape, placer: RingPlacer) {
  const keyId = shape.sourceRef || shape.id
  // Places all rings before pairing them, as an inner ring may come before its outer one in the
  // list.
  const placed = shape.rings.map(ring => ({
    role: ring.role,
    ring: placePolygon(shape, ring, placer),
  }))
  const inner = placed.filter(({ role, ring }) => role === 'inner' && isClosedRing(ring))
  for (const { role, ring } of placed) {
    if (role === 'inner' || ring.length < 3) continue
    // The first point of an inner ring decides whether it lies in this outer ring. A "whole" ring
    // gets no holes.
    const holes = role === 'outer' ? inner.filter(hole => pointInRing(hole.ring[0]!, ring)) : []
    golf.hazards.push({
      hazardType: shape.hazardType ?? 'red',
      ...(keyId && { key: `hazard:${keyId}` }),
      ring: setRingOsmRef(ring, shape.sourceRef),
      ...(holes.length > 0 && { holes: holes.map(hole => hole.ring) }),
      ...(shape.mappedAsWater && { mappedAsWater: true }),
    })
  }
}

function addPath(golf: OsmGolf, shape: GolfShape, placer: RingPlacer) {
  const withRef = (ring: Ring) => setRingOsmRef(ring, shape.sourceRef)
  const isWhole = (ring: GolfShapeRing) => ring.role === 'whole'
  for (const ring of shape.rings.filter(isWhole)) {
    // Closure is read from the source points because placeRing must be told the geometry before
    // there is a placed ring.
    const isArea = shape.area && isClosedRing(ring.points)
    const placed = placeRing(shape, ring, placer, isArea ? 'polygon' : 'line')
    if (placed.length < 2) continue
    if (isArea) golf.paths.push(withRef(placed))
    else golf.pathLines.push(placed)
  }
  const members = shape.rings.filter(ring => !isWhole(ring))
  const { surfaces: outers, inner } = placedRings(shape, placer, members)
  // The result runs parallel to outers, so index pairs each outer ring with its own holes.
  const holesOf = assignHolesToOuters(outers, inner)
  for (const [index, outer] of outers.entries()) {
    golf.paths.push(...subtractRingsOrKeep(outer, holesOf[index]!).map(withRef))
  }
}

function addSurface(golf: OsmGolf, slot: SurfaceSlot, shape: GolfShape, placer: RingPlacer) {
  const { surfaces, inner } = placedRings(shape, placer)
  const islands: Ring[] = []
  for (const placed of surfaces) {
    // Where the outline touches itself, the enclosed loops come back as holes and join the
    // islands.
    const { outer, holes } = splitSelfTouchingRing(placed)
    islands.push(...holes)
    if (outer.length < 3) continue
    // The outer ring is a new array without provenance, so this must run before the ref and the
    // curve are set on it.
    copyRingProvenance(outer, placed)
    setRingOsmRef(outer, shape.sourceRef)
    // Only the closing point went, so every segment still has its controls.
    if (!ringCurveOf(outer) && isClosedRing(placed) && outer.length === placed.length - 1) {
      // A closed ring of five points that comes back with four has lost no segment. Any other
      // change in length would pair controls with the wrong segments.
      setRingCurve(outer, ringCurveOf(placed))
    }
    golf[slot].push(outer)
    if (slot === 'tees') {
      const { ref, name } = shape
      golf.teePads ??= []
      // The pad holds the same array as the tees list, so provenance can be read from either.
      golf.teePads.push({ ring: outer, ...(ref && { ref }), ...(name && { name }) })
    }
  }
  islands.push(...inner)
  // Leaving out roughs also narrows slot to the groups that addIslands accepts.
  if (slot !== 'roughs' && islands.length > 0) addIslands(golf, slot, islands)
}

function addIslands(golf: OsmGolf, group: keyof GolfIslands, islands: Ring[]) {
  golf.islands ??= {}
  golf.islands[group] ??= []
  golf.islands[group].push(...islands)
}
