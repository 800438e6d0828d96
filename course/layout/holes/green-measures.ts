/** How large a green is as a hole is played, and where on it a pin stands. In local metres. */
import { ringCentroid } from '../../geometry/canvas-geometry'
import type { Point, Ring } from '../../geometry/point'
import type { PinPosition } from '../../sources/golf/hole-element-move'
import { yardsPerMetre } from './course-card'
import {
  extremeVertex,
  greenForPin,
  holeStartPoint,
  rayHitOnRing,
  unitDirection,
  yardsBetween,
} from './hole-measures'

export type MeasuredHole = { teeBoxes: readonly Point[]; aimPoint?: Point | null }
export type MeasuredLine = { from: Point; to: Point; yards: number }

const shortestLine = 1e-6
/** How far the lines of a green's size lie outside it. */
const besideGreenM = 4

const dot = (a: Point, b: Point) => a[0] * b[0] + a[1] * b[1]
const along = (from: Point, direction: Point, length: number): Point => [
  from[0] + direction[0] * length,
  from[1] + direction[1] * length,
]

/** The direction in which the green is played to; null when the hole does not tell. */
function approachOf(hole: MeasuredHole, green: Ring): Point | null {
  const start = holeStartPoint(hole, green)
  if (!start) return null
  const centre = ringCentroid(green)
  const length = Math.hypot(centre[0] - start[0], centre[1] - start[1])
  return length < shortestLine ? null : unitDirection(start, centre)
}

function extentAlong(green: Ring, direction: Point) {
  const places = green.map(point => dot(point, direction))
  return { min: Math.min(...places), max: Math.max(...places) }
}

export function greenDepthAndWidth(hole: MeasuredHole, green: Ring) {
  const depth = approachOf(hole, green)
  if (!depth) return null
  const side: Point = [-depth[1], depth[0]]
  const a = extentAlong(green, depth)
  const c = extentAlong(green, side)
  const at = (deep: number, aside: number) => along(along([0, 0], depth, deep), side, aside)
  const line = (from: Point, to: Point, metres: number): MeasuredLine => ({
    from,
    to,
    yards: Math.round(metres * yardsPerMetre),
  })
  const [beside, behind] = [c.max + besideGreenM, a.max + besideGreenM]
  return {
    depth: line(at(a.min, beside), at(a.max, beside), a.max - a.min),
    width: line(at(behind, c.min), at(behind, c.max), c.max - c.min),
  }
}

/** How far a pin is from the front of its green, and from the nearer side. */
export function pinFrontAndSide(pin: Point, hole: MeasuredHole, green: Ring) {
  const depth = approachOf(hole, green)
  if (!depth) return null
  const side: Point = [-depth[1], depth[0]]
  const first = extremeVertex(green, depth)
  const level = along(first, depth, dot(pin, depth) - dot(first, depth))

  const one = rayHitOnRing(pin, side, green)
  const other = rayHitOnRing(pin, [-side[0], -side[1]], green)
  const nearer = one && (!other || one.t <= other.t) ? one : other
  const edge = nearer?.point ?? pin
  const aside = [0, pin, edge].map(place =>
    typeof place === 'number' ? place : dot(place, side) - dot(level, side),
  )
  return {
    front: { from: first, to: level, yards: yardsBetween(first, level) },
    side: {
      from: along(level, side, Math.min(...aside)),
      to: along(level, side, Math.max(...aside)),
      yards: yardsBetween(pin, edge),
    },
  }
}

/** Which third of its green's depth a pin stands in. */
export function pinPositionOnGreen(
  pin: Point,
  hole: MeasuredHole,
  greens: readonly Ring[],
): PinPosition {
  const green = greenForPin(pin, greens)
  const direction = green && approachOf(hole, green)
  if (!direction) return 'middle'
  const { min, max } = extentAlong(green, direction)
  if (max - min < shortestLine) return 'middle'
  const share = (dot(pin, direction) - min) / (max - min)
  if (share < 1 / 3) return 'front'
  return share > 2 / 3 ? 'back' : 'middle'
}
