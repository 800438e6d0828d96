/** Finds which golf surfaces make up the course: those around its holes, and their neighbours. */

import { ringBounds, squaredSegmentDistance } from '../../geometry/canvas-geometry'
import type { Line, Point, Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'

const holeReachM = 40
const neighbourReachM = 30

interface BoxedRing {
  ring: Ring
  box: ReturnType<typeof ringBounds>
}

function boxed(ring: Ring): BoxedRing {
  return { ring, box: ringBounds(ring) }
}

/** `candidates` holds the seed rings as well. */
export function growCourseArea(
  candidates: readonly Ring[],
  seedRings: readonly Ring[],
  holeLines: readonly Line[],
): Ring[] {
  const lines = holeLines.filter(line => line.length >= 2)
  const seed = new Set(seedRings.filter(ring => ring.length >= 3))
  for (const ring of candidates) {
    if (ring.length >= 3 && lines.some(line => isPlayedBy(line, ring))) seed.add(ring)
  }
  if (seed.size === 0) return [...candidates]

  const area = [...seed].map(boxed)
  // What was too far from a ring of the area stays so: each pair is compared once.
  let waiting = candidates
    .filter(ring => ring.length >= 3 && !seed.has(ring))
    .reverse()
    .map(ring => ({ ...boxed(ring), compared: 0 }))
  for (let before = -1; before !== area.length; ) {
    before = area.length
    waiting = waiting.filter(candidate => {
      const isNear = area
        .slice(candidate.compared)
        .some(member => isNearRing(candidate, member, neighbourReachM))
      candidate.compared = area.length
      if (isNear) area.push(candidate)
      return !isNear
    })
  }
  return area.map(({ ring }) => ring)
}

function isPlayedBy(line: Line, ring: Ring): boolean {
  const isClose = ([x, y]: Point) =>
    line.some(([lineX, lineY]) => (x - lineX) ** 2 + (y - lineY) ** 2 <= holeReachM ** 2)
  return line.some(point => pointInRing(point, ring)) || ring.some(isClose)
}

/** Tells whether a node of the ring lies within the distance of an edge of another ring. */
export function ringNearAny(ring: Ring, others: readonly Ring[], distance: number): boolean {
  const own = boxed(ring)
  return others.some(other => isNearRing(own, boxed(other), distance))
}

function isNearRing(own: BoxedRing, other: BoxedRing, distance: number): boolean {
  if (own.box.minX > other.box.maxX + distance || own.box.maxX < other.box.minX - distance) {
    return false
  }
  if (own.box.minY > other.box.maxY + distance || own.box.maxY < other.box.minY - distance) {
    return false
  }
  const edges = other.ring
  return own.ring.some(point => {
    let previous = edges.at(-1)!
    for (const current of edges) {
      if (squaredSegmentDistance(point, previous, current) <= distance * distance) return true
      previous = current
    }
    return false
  })
}
