/**
 * Takes apart a ring that runs in along some stretch, round a hole and out again. Mappers draw a surface with a
 * hole in this way.
 */

import { addTo } from '../basics/add-to'
import { samePoint } from './canvas-geometry'
import { cleanRing } from './clean-ring'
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
  const areas = partAreas(ring)
  for (const [i, point] of ring.entries()) {
    for (const a of nearby(point)) {
      if (a <= i + 2) break
      const meets = samePoint(point, ring[a]!)
      if (!meets && !(isNear(point, ring[a]!) && isNear(ring[i + 1]!, ring[a - 1]!))) continue
      const restStart = meets ? a + 1 : a
      if (a - i - 1 < 3 || ring.length - restStart + i + 1 < 3) continue
      const { loopArea, restArea } = areas(i, a)
      if (Math.min(Math.abs(loopArea), Math.abs(restArea)) < smallestHoleArea) continue
      // A hole runs against its outline.
      if (Math.sign(loopArea) === Math.sign(restArea)) continue
      const loop = ring.slice(i + 1, a)
      const rest = [...ring.slice(restStart), ...ring.slice(0, i + 1)]
      return Math.abs(loopArea) > Math.abs(restArea)
        ? { outer: loop, hole: rest }
        : { outer: rest, hole: loop }
    }
  }
  return undefined
}

/**
 * Signed areas of the loop between points i and a, and of the rest. A finely drawn ring has
 * candidates at every point, so each must be measured without walking round the ring.
 */
function partAreas(ring: Ring): (i: number, a: number) => { loopArea: number; restArea: number } {
  const cross = (from: number, to: number) =>
    ring[from]![0] * ring[to]![1] - ring[to]![0] * ring[from]![1]
  const swept = [0]
  for (let index = 1; index < ring.length; index++) {
    swept.push(swept[index - 1]! + cross(index - 1, index))
  }
  const last = ring.length - 1
  return (i, a) => ({
    loopArea: (swept[a - 1]! - swept[i + 1]! + cross(a - 1, i + 1)) / 2,
    restArea: (swept[i]! + cross(i, a) + swept[last]! - swept[a]! + cross(last, 0)) / 2,
  })
}

function isNear(a: Point, b: Point): boolean {
  const dx = a[0] - b[0]
  const dy = a[1] - b[1]
  return dx * dx + dy * dy < touchDistance * touchDistance
}

/** Finds the ring's points around a place, the last ones first. */
function pointsNearby(ring: Ring): (point: Point) => readonly number[] {
  const cells = new Map<number, number[]>()
  const cellOf = (x: number, y: number) => x * 2 ** 26 + y
  const column = (value: number) => Math.floor(value / touchDistance)
  for (const [index, [x, y]] of ring.entries()) {
    const key = cellOf(column(x), column(y))
    addTo(cells, key, index)
  }
  const around = (x: number, y: number) =>
    [-1, 0, 1]
      .flatMap(dx => [-1, 0, 1].flatMap(dy => cells.get(cellOf(x + dx, y + dy)) ?? []))
      .sort((a, b) => b - a)
  // Thousands of points may lie on one spot, and all of them have the same neighbours.
  const known = new Map<number, number[]>()
  return point => {
    const [x, y] = point.map(column) as Point
    const key = cellOf(x, y)
    let found = known.get(key)
    if (!found) known.set(key, (found = around(x, y)))
    return found
  }
}
