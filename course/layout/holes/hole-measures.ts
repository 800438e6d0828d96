/**
 * Distances and directions of play on a hole, for the maps that draw them. All in a flat frame
 * round the course's centre: metres, x to the east and y to the south. A green is its outline.
 */

import { ringCentroid } from '../../geometry/canvas-geometry'
import { longitudeNear } from '../../geometry/date-line'
import { metresPerLatDegree, metresPerLonDegree } from '../../geometry/degree-length'
import type { LatLon, Point, Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { yardsPerMetre } from './course-card'

/** Of hole routes and measuring lines. */
export const routeWhite = '#ffffff'

const shortestLine = 1e-6

export type LocalProjection = ReturnType<typeof localMetreProjection>

export function localMetreProjection(centre: LatLon) {
  const perLonDegree = metresPerLonDegree(centre.lat)
  return {
    toMetres: ({ lon, lat }: LatLon): Point => [
      (longitudeNear(lon, centre.lon) - centre.lon) * perLonDegree,
      (centre.lat - lat) * metresPerLatDegree,
    ],
    toLonLat: ([x, y]: Point): LatLon => ({
      lon: centre.lon + x / perLonDegree,
      lat: centre.lat - y / metresPerLatDegree,
    }),
  }
}

const distance = (a: Point, b: Point) => Math.hypot(b[0] - a[0], b[1] - a[1])
const dot = (a: Point, b: Point) => a[0] * b[0] + a[1] * b[1]

/** The first of equals. */
function leastBy<Item>(items: readonly Item[], measure: (item: Item) => number): Item | null {
  let least: Item | null = null
  let leastMeasure = Infinity
  for (const item of items) {
    const value = measure(item)
    if (value < leastMeasure) [least, leastMeasure] = [item, value]
  }
  return least
}

/** Metres from the middle of a green: what lies farther away is another hole's. */
const greenReach = 100

/** The green that holds a point, else the nearest one. A hole's own may not be drawn yet. */
export function greenForPin(pin: Point, greens: readonly Ring[]): Ring | null {
  const outlines = greens.filter(green => green.length >= 3)
  const fromMiddle = (green: Ring) => distance(ringCentroid(green), pin)
  return (
    outlines.find(green => pointInRing(pin, green)) ??
    leastBy(
      outlines.filter(green => fromMiddle(green) <= greenReach),
      fromMiddle,
    )
  )
}

/** Where a ray first meets a ring; `t` counts in lengths of the direction. */
export function rayHitOnRing(start: Point, direction: Point, ring: Ring) {
  let nearest: { point: Point; t: number } | null = null
  let from = ring.at(-1)!
  for (const to of ring) {
    const edge: Point = [to[0] - from[0], to[1] - from[1]]
    const offset: Point = [from[0] - start[0], from[1] - start[1]]
    from = to
    const determinant = direction[0] * edge[1] - direction[1] * edge[0]
    if (Math.abs(determinant) < 1e-9) continue
    const t = (offset[0] * edge[1] - offset[1] * edge[0]) / determinant
    const along = (offset[0] * direction[1] - offset[1] * direction[0]) / determinant
    if (t <= 1e-6 || along < 0 || along > 1 || (nearest && t >= nearest.t)) continue
    nearest = { point: [start[0] + t * direction[0], start[1] + t * direction[1]], t }
  }
  return nearest
}

/** The vertex that lies farthest back along a direction. */
export function extremeVertex(outline: Ring, direction: Point): Point {
  return leastBy(outline, vertex => dot(vertex, direction))!
}

/** The edge of the green that a ball from this point reaches first. */
export function greenFront(from: Point, green: Ring): Point | null {
  const centre = ringCentroid(green)
  if (distance(from, centre) < shortestLine) return null
  return extremeVertex(green, unitDirection(from, centre))
}

export const yardsBetween = (a: Point, b: Point) => Math.round(distance(a, b) * yardsPerMetre)

export function farthestFrom(points: readonly Point[], reference?: Point | null): Point | null {
  if (!reference) return points[0] ?? null
  return leastBy(points, point => -distance(point, reference))
}

/** Where the shot to the green is played from: the aim point, else the back tee. */
export function holeStartPoint(
  { teeBoxes, aimPoint }: { teeBoxes: readonly Point[]; aimPoint?: Point | null },
  green?: Ring | null,
): Point | null {
  return aimPoint ?? farthestFrom(teeBoxes, green && ringCentroid(green))
}

export function unitDirection(from: Point, to: Point): Point {
  const length = distance(from, to) || 1
  return [(to[0] - from[0]) / length, (to[1] - from[1]) / length]
}

/** The box of a yardage label; `px` is the length of a screen pixel. */
export const labelBoxSize = (px: number) => ({ w: 68 * px, h: 26 * px })

type LabelShift = {
  /** Beside the line. */
  offsetLabel?: boolean
  /** Instead of square to the line. */
  offsetDirection?: Point
  extraOffset?: number
}

/** The middle of a line's label. */
export function labelPosition(
  from: Point,
  to: Point,
  px: number,
  { offsetLabel = false, offsetDirection, extraOffset = 0 }: LabelShift = {},
): Point {
  const middle: Point = [(from[0] + to[0]) / 2, (from[1] + to[1]) / 2]
  if (!offsetLabel && !extraOffset) return middle
  const [alongX, alongY] = unitDirection(from, to)
  const [x, y] = offsetDirection ? unitDirection([0, 0], offsetDirection) : [-alongY, alongX]
  const shift = labelBoxSize(px).h / 2 + 6 * px + extraOffset
  return [middle[0] + x * shift, middle[1] + y * shift]
}

/** How far a label must move along a direction to stand clear of a point. */
export function labelClearance(centre: Point, point: Point, direction: Point, px: number): number {
  const { w, h } = labelBoxSize(px)
  const radius = (w + h) / 2 + 2 * px
  const apart = distance(centre, point)
  if (apart >= radius) return 0
  const along = dot([point[0] - centre[0], point[1] - centre[1]], unitDirection([0, 0], direction))
  const reach = along ** 2 + radius ** 2 - apart ** 2
  return reach > 0 ? Math.max(0, along + Math.sqrt(reach)) : 0
}
