/** Draws outlines together that nearly touch, so that they can become one. */
import {
  grownBox,
  isInBox,
  pointSegmentDistance,
  ringBounds,
} from '../../../course/geometry/canvas-geometry'
import { cleanRing as cleanOpenRing } from '../../../course/geometry/clean-ring'
import type { Line, Point, Ring } from '../../../course/geometry/point'
import { PointGrid } from '../../../course/geometry/point-grid'
import { EdgeGrid } from './edge-grid'

const repeatTolerance = 0.001
/** In square metres; shorter edges have no direction. */
const leastEdge = 1e-6

export const cleanRing = (ring: readonly Point[], tolerance = repeatTolerance) =>
  cleanOpenRing(ring, tolerance)

/** How far along the edge the point lies: 0 at its start, 1 at its end. */
export function edgePosition([x, y]: Point, a: Point, b: Point): number {
  const [dx, dy] = [b[0] - a[0], b[1] - a[1]]
  const squared = dx * dx + dy * dy
  return squared <= leastEdge ? 0 : ((x - a[0]) * dx + (y - a[1]) * dy) / squared
}

export const isBetween = (position: number) => position > 0 && position < 1

/** The ring's edges as lines of their own, the closing one last. */
export const edgesOf = (ring: readonly Point[]): Line[] =>
  ring.map((point, index) => [point, ring[(index + 1) % ring.length]!])

/** A quick no for the many points that no other ring comes near. */
function nearOtherRings(rings: readonly Ring[], reach: number) {
  const boxes = rings.map(ring => grownBox(ringBounds(ring), reach))
  return (point: Point, own: number) =>
    boxes.some((box, ring) => ring !== own && isInBox(point, box))
}

/** Points of different rings that lie close together meet in their middle. */
export function clusterRingVertices(rings: readonly Ring[], tolerance: number): Ring[] {
  if (tolerance <= 0) return rings.map(ring => cleanRing(ring))
  const vertices = rings.flatMap((points, ring) => points.map(point => ({ point, ring })))
  const parents = vertices.map((_, index) => index)
  const rootOf = (index: number) => {
    let root = index
    while (parents[root] !== root) {
      parents[root] = parents[parents[root]!]!
      root = parents[root]!
    }
    return root
  }
  const grid = new PointGrid<number>(tolerance)
  const mayMeet = nearOtherRings(rings, tolerance)
  for (const [index, { point, ring }] of vertices.entries()) {
    if (!mayMeet(point, ring)) continue
    for (const { item } of grid.within(point[0], point[1], tolerance)) {
      if (vertices[item]!.ring !== ring) parents[rootOf(index)] = rootOf(item)
    }
    grid.add(point[0], point[1], index)
  }

  const clusters = new Map<number, { x: number; y: number; count: number }>()
  for (const [index, { point }] of vertices.entries()) {
    const root = rootOf(index)
    const { x, y, count } = clusters.get(root) ?? { x: 0, y: 0, count: 0 }
    clusters.set(root, { x: x + point[0], y: y + point[1], count: count + 1 })
  }
  let next = 0
  return rings.map(ring =>
    cleanRing(
      ring.map((point): Point => {
        const { x, y, count } = clusters.get(rootOf(next++))!
        return count > 1 ? [x / count, y / count] : point
      }),
    ),
  )
}

/** Points near another ring's edge move onto it, one after the other. */
export function snapVerticesToEdges(rings: readonly Ring[], tolerance: number): Ring[] {
  if (tolerance <= 0) return rings.map(ring => cleanRing(ring))
  const moved = rings.map(ring => [...ring])
  const places = rings.flatMap((ring, ringIndex) =>
    edgesOf(ring)
      .map((edge, index) => ({ edge, ringIndex, index }))
      .filter(({ edge }) => isLongEnough(edge)),
  )
  // An edge's ends may have moved by the tolerance, and the point may lie as far from it.
  const grid = new EdgeGrid(
    places.map(({ edge }) => edge),
    2 * tolerance,
  )

  const mayMeet = nearOtherRings(rings, 2 * tolerance)
  for (const [ringIndex, ring] of moved.entries()) {
    for (const [index, point] of ring.entries()) {
      if (!mayMeet(point, ringIndex)) continue
      let nearest = { distance: tolerance, foot: null as Point | null }
      for (const edge of grid.near(point)) {
        const place = places[edge]!
        if (place.ringIndex === ringIndex) continue
        const other = moved[place.ringIndex]!
        const a = other[place.index]!
        const b = other[(place.index + 1) % other.length]!
        const position = edgePosition(point, a, b)
        if (!isBetween(position)) continue
        const distance = pointSegmentDistance(point, a, b)
        const isNearer = nearest.foot ? distance < nearest.distance : distance <= tolerance
        if (!isNearer) continue
        const foot: Point = [a[0] + (b[0] - a[0]) * position, a[1] + (b[1] - a[1]) * position]
        nearest = { distance, foot }
      }
      if (nearest.foot) ring[index] = nearest.foot
    }
  }
  return clusterRingVertices(moved, tolerance)
}

const isLongEnough = ([a, b]: Line) => (b![0] - a![0]) ** 2 + (b![1] - a![1]) ** 2 > leastEdge

export function snapRings(rings: readonly Ring[], tolerance: number): Ring[] {
  const mayMeet = nearOtherRings(rings, 2 * tolerance)
  const isApart = !rings.some((ring, own) => ring.some(point => mayMeet(point, own)))
  return tolerance <= 0 || isApart
    ? rings.map(ring => cleanRing(ring))
    : snapVerticesToEdges(clusterRingVertices(rings, tolerance), tolerance)
}
