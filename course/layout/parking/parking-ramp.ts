/** A ramp of a car park, and the rectangle that it is drawn as. */
import { openRing } from '../../geometry/canvas-geometry'
import type { Point, Ring } from '../../geometry/point'
import { roundPoint } from '../../geometry/round-metres'

/** A centre line with a width. */
export interface RampShape {
  a: Point
  b: Point
  widthM: number
}

export interface ParkingRamp extends RampShape {
  /** The tiers it joins, by their places in the list: `a` lies on the upper one. */
  upper: number
  lower: number
  /** The ground itself shows the ramp. */
  fromSurvey: boolean
}

export function rampRectangle({ a, b, widthM }: RampShape): Ring {
  const length = Math.hypot(b[0] - a[0], b[1] - a[1]) || 1
  const x = (-(b[1] - a[1]) / length) * (widthM / 2)
  const y = ((b[0] - a[0]) / length) * (widthM / 2)
  const corners: Ring = [
    [a[0] + x, a[1] + y],
    [b[0] + x, b[1] + y],
    [b[0] - x, b[1] - y],
    [a[0] - x, a[1] - y],
  ]
  return corners.map(roundPoint)
}

/**
 * Reads a drawn ramp; its shorter sides are taken for its ends, whichever of them lies higher.
 * None when it does not have four corners.
 */
export function rampOfRectangle(ring: Ring): RampShape | undefined {
  const corners = openRing(ring)
  if (corners.length !== 4) return undefined
  const [p, q, r, s] = corners as [Point, Point, Point, Point]
  const pq = lengthOf(p, q)
  const qr = lengthOf(q, r)
  const rs = lengthOf(r, s)
  const sp = lengthOf(s, p)
  return pq + rs <= qr + sp
    ? { a: middle(p, q), b: middle(r, s), widthM: (pq + rs) / 2 }
    : { a: middle(s, p), b: middle(q, r), widthM: (qr + sp) / 2 }
}

const lengthOf = (a: Point, b: Point) => Math.hypot(b[0] - a[0], b[1] - a[1])

const middle = (a: Point, b: Point) => roundPoint([(a[0] + b[0]) / 2, (a[1] + b[1]) / 2])

const touchingM = 0.2

/** Ramps that only touch do not overlap. */
export function rampsOverlap(first: RampShape, second: RampShape): boolean {
  const rings = [first, second].map(ramp =>
    rampRectangle({ ...ramp, widthM: ramp.widthM - touchingM }),
  ) as [Ring, Ring]
  return !rings.some(ring =>
    ring.some(([x, y], index) => {
      const [nextX, nextY] = ring[(index + 1) % ring.length]!
      const normal: Point = [y - nextY, nextX - x]
      const [from, to] = extentAlong(rings[0], normal)
      const [otherFrom, otherTo] = extentAlong(rings[1], normal)
      return to <= otherFrom || otherTo <= from
    }),
  )
}

function extentAlong(ring: Ring, [x, y]: Point): [from: number, to: number] {
  const places = ring.map(point => point[0] * x + point[1] * y)
  return [Math.min(...places), Math.max(...places)]
}
