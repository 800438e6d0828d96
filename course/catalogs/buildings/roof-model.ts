/**
 * Works out a building's roof from its footprint and map tags: heights, planes and
 * the lines the map editor draws over it. Bearings are in degrees clockwise from
 * north; the canvas's y grows to the south.
 */

import { convexHull } from '../../geometry/convex-hull'
import type { Point } from '../../geometry/point'
import type { OsmTags } from '../osm-element'
import { fullCircle, type RoofFacts, type RoofShape, readRoofTags } from './roof-tags'

export interface RoofFrame {
  ridgeBearingDeg: number
  /** Unit vector along the ridge. */
  u: Point
  /** Unit vector of the ridge bearing less 90 degrees. */
  v: Point
  u0: number
  u1: number
  v0: number
  v1: number
  /** The middle of the footprint and its half extents along `u` and `v`. */
  uc: number
  vc: number
  hu: number
  hv: number
}

/** The roof is a·x + b·y + c above the ground within the region. */
export interface RoofPlane {
  a: number
  b: number
  c: number
  region: Point[]
}

export type RoofLine = [Point, Point]

export interface RoofModel {
  shape: RoofShape
  eaveM: number
  /** From the eaves to the top. */
  roofM: number
  heightM: number
  pitchDeg: number
  directionDeg: number
  frame: RoofFrame
  planes: RoofPlane[]
  ridges: RoofLine[]
  hips: RoofLine[]
  downSlope: RoofLine | null
}

const tiny = 1e-9
const storeyM = 3
const lowestEaveM = 2.2

const dot = (a: Point, b: Point) => a[0] * b[0] + a[1] * b[1]

function extent(points: readonly Point[], direction: Point): [min: number, max: number] {
  let min = Number.POSITIVE_INFINITY
  let max = Number.NEGATIVE_INFINITY
  for (const point of points) {
    const along = dot(point, direction)
    min = Math.min(min, along)
    max = Math.max(max, along)
  }
  return [min, max]
}

/** The bearing of the long side of the smallest box round the ring, from 0 to below 180. */
export function ridgeBearing(ring: readonly Point[], across = false): number | null {
  const hull = convexHull(ring)
  if (hull.length < 3) return null
  let best: { area: number; ridge: Point } | null = null
  for (const [index, from] of hull.entries()) {
    const to = hull[(index + 1) % hull.length]!
    const length = Math.hypot(to[0] - from[0], to[1] - from[1])
    if (length < tiny) continue
    const edge: Point = [(to[0] - from[0]) / length, (to[1] - from[1]) / length]
    const normal: Point = [-edge[1], edge[0]]
    const [edgeMin, edgeMax] = extent(hull, edge)
    const [normalMin, normalMax] = extent(hull, normal)
    const alongEdge = edgeMax - edgeMin
    const alongNormal = normalMax - normalMin
    const area = alongEdge * alongNormal
    if (best && area >= best.area - tiny) continue
    const edgeIsLong = alongEdge >= alongNormal - tiny
    best = { area, ridge: edgeIsLong === across ? normal : edge }
  }
  if (!best || best.area < tiny) return null
  const degrees = (Math.atan2(best.ridge[0], -best.ridge[1]) * 180) / Math.PI
  return ((degrees % 180) + 180) % 180
}

function roofFrame(ring: readonly Point[], ridgeBearingDeg: number): RoofFrame {
  const bearing = (ridgeBearingDeg * Math.PI) / 180
  const u: Point = [Math.sin(bearing), -Math.cos(bearing)]
  const v: Point = [-Math.cos(bearing), -Math.sin(bearing)]
  const [u0, u1] = extent(ring, u)
  const [v0, v1] = extent(ring, v)
  return {
    ridgeBearingDeg,
    u,
    v,
    u0,
    u1,
    v0,
    v1,
    uc: (u0 + u1) / 2,
    vc: (v0 + v1) / 2,
    hu: (u1 - u0) / 2,
    hv: (v1 - v0) / 2,
  }
}

function roofRise({ shape, roofHeightM }: RoofFacts, { hu, hv }: RoofFrame, slope: number): number {
  if (shape === 'flat') return 0
  if (roofHeightM !== null) return roofHeightM
  if (shape === 'skillion') return 2 * hv * slope
  return (shape === 'pyramidal' ? Math.min(hu, hv) : hv) * slope
}

/** Eave and roof heights; a mapped height is kept by lowering the roof onto the lowest eave. */
function fitHeights({ heightM, levels }: RoofFacts, rise: number): [eaveM: number, roofM: number] {
  if (heightM === null) return [storeyM * (levels ?? 1), rise]
  const eaveM = heightM - rise
  if (eaveM >= lowestEaveM) return [eaveM, rise]
  return [lowestEaveM, Math.max(0, heightM - lowestEaveM)]
}

type RoofSurfaces = Pick<RoofModel, 'planes' | 'ridges' | 'hips' | 'downSlope'>

function roofSurfaces(
  shape: RoofShape,
  { u, v, uc, vc, hu, hv }: RoofFrame,
  eaveM: number,
  roofM: number,
): RoofSurfaces {
  const topM = eaveM + roofM
  const at = ([du, dv]: Point): Point => [
    (uc + du) * u[0] + (vc + dv) * v[0],
    (uc + du) * u[1] + (vc + dv) * v[1],
  ]
  const line = (from: Point, to: Point): RoofLine => [at(from), at(to)]
  const plane = (centreM: number, slopeU: number, slopeV: number, corners: Point[]): RoofPlane => ({
    a: slopeU * u[0] + slopeV * v[0],
    b: slopeU * u[1] + slopeV * v[1],
    c: centreM - slopeU * uc - slopeV * vc,
    region: mergeEqualCorners(corners.map(at)),
  })

  const mm: Point = [-hu, -hv]
  const pm: Point = [hu, -hv]
  const pp: Point = [hu, hv]
  const mp: Point = [-hu, hv]
  const top: Point = [0, 0]
  const surfaces: RoofSurfaces = { planes: [], ridges: [], hips: [], downSlope: null }

  switch (shape) {
    case 'flat':
      surfaces.planes = [plane(topM, 0, 0, [mm, pm, pp, mp])]
      break
    case 'gabled': {
      const start: Point = [-hu, 0]
      const end: Point = [hu, 0]
      surfaces.planes = [
        plane(topM, 0, roofM / hv, [mm, pm, end, start]),
        plane(topM, 0, -roofM / hv, [pp, mp, start, end]),
      ]
      surfaces.ridges = [line(start, end)]
      break
    }
    case 'hipped': {
      // A footprint that is wider than long has its ridge turned by a right angle.
      const e = Math.max(hu - hv, 0)
      const f = Math.max(hv - hu, 0)
      const slope = roofM / hv
      const endM = eaveM + (roofM * hu) / hv
      surfaces.planes = [
        plane(topM, 0, slope, [mm, pm, [e, -f], [-e, -f]]),
        plane(topM, 0, -slope, [pp, mp, [-e, f], [e, f]]),
        plane(endM, slope, 0, [mp, mm, [-e, -f], [-e, f]]),
        plane(endM, -slope, 0, [pm, pp, [e, f], [e, -f]]),
      ]
      if (e > 0 || f > 0) surfaces.ridges = [line([-e, -f], [e, f])]
      surfaces.hips = [line(mm, [-e, -f]), line(pm, [e, -f]), line(pp, [e, f]), line(mp, [-e, f])]
      break
    }
    case 'pyramidal':
      surfaces.planes = [
        plane(topM, 0, roofM / hv, [mm, pm, top]),
        plane(topM, 0, -roofM / hv, [pp, mp, top]),
        plane(topM, roofM / hu, 0, [mp, mm, top]),
        plane(topM, -roofM / hu, 0, [pm, pp, top]),
      ]
      surfaces.hips = [mm, pm, pp, mp].map(corner => line(corner, top))
      break
    case 'skillion':
      surfaces.planes = [plane(eaveM + roofM / 2, 0, -roofM / (2 * hv), [mm, pm, pp, mp])]
      surfaces.downSlope = line([0, -hv / 2], [0, hv / 2])
      break
  }
  return surfaces
}

const sameCorner = (a: Point, b: Point) =>
  Math.abs(a[0] - b[0]) < tiny && Math.abs(a[1] - b[1]) < tiny

function mergeEqualCorners(corners: Point[]): Point[] {
  const merged = corners.filter((corner, i) => i === 0 || !sameCorner(corner, corners[i - 1]!))
  if (merged.length > 1 && sameCorner(merged[0]!, merged.at(-1)!)) merged.pop()
  return merged
}

export function roofModel(
  ring: readonly Point[],
  tags: OsmTags | null | undefined,
): RoofModel | null {
  if (ring.length < 3) return null
  const facts = readRoofTags(tags)
  const ridge =
    facts.directionDeg === null ? ridgeBearing(ring, facts.across) : (facts.directionDeg + 90) % 360
  if (ridge === null) return null
  const frame = roofFrame(ring, ridge)
  if (frame.hu < 1e-6 || frame.hv < 1e-6) return null

  const pitchDeg = facts.pitchDeg ?? (facts.shape === 'skillion' ? 15 : 30)
  const rise = roofRise(facts, frame, Math.tan((pitchDeg * Math.PI) / 180))
  const [eaveM, roofM] = fitHeights(facts, rise)
  const shape = roofM > 0 ? facts.shape : 'flat'
  return {
    shape,
    eaveM,
    roofM,
    heightM: eaveM + roofM,
    pitchDeg,
    directionDeg: facts.directionDeg ?? fullCircle(ridge - 90),
    frame,
    ...roofSurfaces(shape, frame, eaveM, roofM),
  }
}
