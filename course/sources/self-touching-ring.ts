/**
 * Mappers draw a surface with a hole as one ring that runs in along some stretch, round the
 * hole and out again. This takes such a ring apart.
 */
import { cleanRing } from '../layout/clean-ring'
import { ringSignedArea, samePoint } from './canvas-geometry'
import type { Point, Ring } from './point'

const touchDistance = 2
const smallestHoleArea = 50
const fewestPoints = 6

export type SplitRing = { outer: Ring; holes: Ring[] }

export function splitSelfTouchingRing(ring: readonly Point[]): SplitRing {
  let outer = cleanRing(ring)
  const holes: Ring[] = []
  while (outer.length >= fewestPoints) {
    const split = splitOnce(outer)
    if (!split) break
    outer = split.outer
    holes.push(split.hole)
  }
  return { outer, holes }
}

function splitOnce(ring: Ring): { outer: Ring; hole: Ring } | undefined {
  const nearby = pointsNearby(ring)
  for (const [i, point] of ring.entries()) {
    for (const a of nearby(point)) {
      if (a <= i + 2) break
      const meets = samePoint(point, ring[a]!)
      if (!meets && !(isNear(point, ring[a]!) && isNear(ring[i + 1]!, ring[a - 1]!))) continue
      const loop = ring.slice(i + 1, a)
      const rest = [...ring.slice(meets ? a + 1 : a), ...ring.slice(0, i + 1)]
      if (loop.length < 3 || rest.length < 3) continue
      const loopArea = ringSignedArea(loop)
      const restArea = ringSignedArea(rest)
      // A hole runs against its outline.
      if (Math.sign(loopArea) === Math.sign(restArea)) continue
      const loopIsOuter = Math.abs(loopArea) > Math.abs(restArea)
      if (Math.min(Math.abs(loopArea), Math.abs(restArea)) < smallestHoleArea) continue
      return loopIsOuter ? { outer: loop, hole: rest } : { outer: rest, hole: loop }
    }
  }
  return undefined
}

function isNear(a: Point, b: Point): boolean {
  const dx = a[0] - b[0]
  const dy = a[1] - b[1]
  return dx * dx + dy * dy < touchDistance * touchDistance
}

/** Finds the ring's points around a place, the last ones first. */
function pointsNearby(ring: Ring): (point: Point) => number[] {
  const cells = new Map<number, number[]>()
  const cellOf = (x: number, y: number) => x * 2 ** 26 + y
  const column = (value: number) => Math.floor(value / touchDistance)
  for (const [index, [x, y]] of ring.entries()) {
    const key = cellOf(column(x), column(y))
    const cell = cells.get(key)
    if (cell) cell.push(index)
    else cells.set(key, [index])
  }
  return ([x, y]) => {
    const found: number[] = []
    for (let dx = -1; dx <= 1; dx++) {
      for (let dy = -1; dy <= 1; dy++) {
        found.push(...(cells.get(cellOf(column(x) + dx, column(y) + dy)) ?? []))
      }
    }
    return found.sort((a, b) => b - a)
  }
}
