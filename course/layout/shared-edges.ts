/**
 * Which points and edges two or more rings have in common, found by their coordinates.
 * Neighbouring shapes keep these points and draw the same curve between them, so that no gap
 * opens at their border.
 */

import { addTo } from '../basics/add-to'
import { memoizePerRecord } from '../basics/memoize-per-record'
import { catmullRomSegmentControls } from '../geometry/bezier'
import { cleanRing } from '../geometry/clean-ring'
import type { Point, Ring } from '../geometry/point'
import { simplifyLine, simplifyRing } from '../geometry/simplify-line'

export type SharedEdgeIndex = {
  /** Keys of the points that two or more rings hold. */
  points: Set<string>
  /** For each end of a shared edge, the points at the other ends. */
  neighbours: Map<string, Point[]>
  /** Number of rings by point, kept so that an index can take in further rings. */
  pointRings: Map<string, number>
  edgeRings: Map<string, { a: Point; b: Point; count: number }>
}

/** A point that was sent to the server comes back from degrees: its last digits may be others. */
export function pointKey([x, y]: Point): string {
  return `${Math.round(x * 1e5)},${Math.round(y * 1e5)}`
}

export function edgeKey(a: string, b: string): string {
  return a < b ? `${a}|${b}` : `${b}|${a}`
}

export function sharedEdgeIndex(
  base: SharedEdgeIndex | null | undefined,
  rings: Iterable<readonly Point[]>,
): SharedEdgeIndex {
  const index: SharedEdgeIndex = {
    points: new Set(base?.points),
    neighbours: new Map(),
    pointRings: new Map(base?.pointRings),
    edgeRings: new Map(),
  }
  for (const [key, joined] of base?.neighbours ?? []) index.neighbours.set(key, [...joined])
  for (const [key, edge] of base?.edgeRings ?? []) index.edgeRings.set(key, { ...edge })
  for (const ring of rings) addSharedRing(index, ring)
  return index
}

/** Reports the points that are shared from now on, or with others than before. */
export function addSharedRing(
  { points: shared, neighbours, pointRings, edgeRings }: SharedEdgeIndex,
  ring: readonly Point[],
  onChange?: (key: string, point: Point) => void,
): void {
  const { points, edges } = ringKeysOf(ring)
  for (const [key, point] of points) {
    const count = (pointRings.get(key) ?? 0) + 1
    pointRings.set(key, count)
    if (count !== 2) continue
    shared.add(key)
    onChange?.(key, point)
  }
  const join = (from: Point, to: Point) => {
    const key = pointKey(from)
    addTo(neighbours, key, to)
    onChange?.(key, from)
  }
  for (const [key, [a, b]] of edges) {
    const edge = edgeRings.get(key)
    if (!edge) edgeRings.set(key, { a, b, count: 1 })
    else if (++edge.count === 2) {
      join(edge.a, edge.b)
      join(edge.b, edge.a)
    }
  }
}

interface RingKeys {
  points: ReadonlyMap<string, Point>
  edges: ReadonlyMap<string, readonly [Point, Point]>
}

/** Writing coordinates as text takes long, and the same rings come back in every build. */
export const ringKeysOf = memoizePerRecord((given: readonly Point[]): RingKeys => {
  const ring = cleanRing(given)
  const keys = ring.length < 3 ? [] : ring.map(pointKey)
  const points = new Map<string, Point>()
  const edges = new Map<string, readonly [Point, Point]>()
  for (let index = 0; index < keys.length; index++) {
    points.set(keys[index]!, ring[index]!)
    const next = (index + 1) % ring.length
    const key = edgeKey(keys[index]!, keys[next]!)
    if (!edges.has(key)) edges.set(key, [ring[index]!, ring[next]!])
  }
  return { points, edges }
})

export function isSharedPoint(index: SharedEdgeIndex, point: Point): boolean {
  return index.points.has(pointKey(point))
}

/** All that the index knows about a ring: its shared points and where their shared edges lead. */
export function sharedPointsOf(ring: Ring, index: SharedEdgeIndex): [number, Point[]?][] {
  return ring.flatMap((point, place): [number, Point[]?][] => {
    const key = pointKey(point)
    return index.points.has(key) ? [[place, index.neighbours.get(key)]] : []
  })
}

export function isSharedEdge(index: SharedEdgeIndex, a: Point, b: Point): boolean {
  return (index.edgeRings.get(edgeKey(pointKey(a), pointKey(b)))?.count ?? 0) > 1
}

/** Simplifies each run between two shared points by itself: the shared points stay. */
export function simplifyAroundSharedPoints(
  ring: readonly Point[],
  tolerance: number,
  index: SharedEdgeIndex,
): Ring {
  if (ring.length <= 3) return [...ring]
  const anchors = [...ring.keys()].filter(place => isSharedPoint(index, ring[place]!))
  if (anchors.length === 0) return simplifyRing(ring, tolerance)
  const simplified = runsBetween(ring, anchors).flatMap(run =>
    simplifyLine(run, tolerance).slice(0, -1),
  )
  return simplified.length >= 3 ? simplified : [...ring]
}

/** The runs of the ring from each place to the next, both ends included. */
export function runsBetween(ring: readonly Point[], places: readonly number[]): Point[][] {
  return places.map((from, index) => {
    const to = places[index + 1]
    if (to !== undefined) return ring.slice(from, to + 1)
    return [...ring.slice(from), ...ring.slice(0, places[0]! + 1)]
  })
}

/** The curve of a shared edge, the same whichever ring asks and whichever way it runs. */
export function sharedEdgeControls(index: SharedEdgeIndex, a: Point, b: Point): [Point, Point] {
  if (pointKey(a) > pointKey(b)) {
    const [c1, c2] = sharedEdgeControls(index, b, a)
    return [c2, c1]
  }
  return catmullRomSegmentControls(pointBeyond(index, a, b), a, b, pointBeyond(index, b, a))
}

function pointBeyond(index: SharedEdgeIndex, end: Point, other: Point): Point {
  const joined = index.neighbours.get(pointKey(end)) ?? []
  const further = joined.length === 2 && joined.find(point => pointKey(point) !== pointKey(other))
  return further || [2 * end[0] - other[0], 2 * end[1] - other[1]]
}
