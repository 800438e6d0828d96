/**
 * Keeps smooth curves honest: handles are shortened until a curve stays near the outline it
 * stands for, and curves that cross one another become straight.
 */

import { sampleCubicBezier17 } from './bezier'
import { pointSegmentDistance, ringBounds, samePoint } from './canvas-geometry'
import type { Line, Point } from './point'
import { segmentsCross } from './ring-overlap'

const defaultTolerance = 0.5

export function fitBezierControls(
  ring: readonly Point[],
  controls: readonly Line[],
  path: readonly Point[],
  isLocked: (segment: number) => boolean = () => false,
  tolerance = defaultTolerance,
): Line[] {
  const places = mapRingToPath(ring, path)
  const fitted = controls.map((entry, segment): Line => {
    if (isLocked(segment) || entry.length < 2) return entry
    const next = (segment + 1) % ring.length
    const a = ring[segment]!
    const b = ring[next]!
    const reference = places ? pathBetween(path, places[segment]!, places[next]!) : [a, b]
    return fitSegmentControls(a, entry, b, reference, tolerance)
  })
  for (let round = 0; round < 4; round++) {
    const crossing = crossingSegments(ring, fitted).filter(segment => !isLocked(segment))
    if (crossing.length === 0) break
    for (const segment of crossing) fitted[segment] = []
  }
  return fitted
}

/** Shortens both handles by the same share, as little as the reference allows. */
export function fitSegmentControls(
  a: Point,
  controls: Line,
  b: Point,
  reference: readonly Point[],
  tolerance = defaultTolerance,
): Line {
  const [c1, c2] = controls
  if (!c1 || !c2 || curveFitsPath(a, c1, c2, b, reference, tolerance)) return controls
  const scaled = (share: number): [Point, Point] => [
    [a[0] + share * (c1[0] - a[0]), a[1] + share * (c1[1] - a[1])],
    [b[0] + share * (c2[0] - b[0]), b[1] + share * (c2[1] - b[1])],
  ]
  let low = 0
  let high = 1
  for (let round = 0; round < 10; round++) {
    const middle = (low + high) / 2
    if (curveFitsPath(a, ...scaled(middle), b, reference, tolerance)) low = middle
    else high = middle
  }
  return scaled(low)
}

function curveFitsPath(
  a: Point,
  c1: Point,
  c2: Point,
  b: Point,
  reference: readonly Point[],
  tolerance: number,
): boolean {
  const samples = sampleCubicBezier17(a, c1, c2, b)
  return (
    samples.every(point => distanceToPolyline(point, reference) <= tolerance) &&
    reference.every(point => distanceToPolyline(point, samples) <= tolerance)
  )
}

export function distanceToPolyline(point: Point, line: readonly Point[]): number {
  let previous = line[0]
  if (!previous) return Infinity
  let distance = pointSegmentDistance(point, previous, previous)
  for (let index = 1; index < line.length; index++) {
    const current = line[index]!
    distance = Math.min(distance, pointSegmentDistance(point, previous, current))
    previous = current
  }
  return distance
}

/** Where each ring point stands in the path, or nothing when one is missing from it. */
function mapRingToPath(ring: readonly Point[], path: readonly Point[]): number[] | undefined {
  const places: number[] = []
  let place = 0
  for (const point of ring) {
    let steps = 0
    while (steps < path.length && !samePoint(path[place]!, point)) {
      place = (place + 1) % path.length
      steps++
    }
    if (steps === path.length) return undefined
    places.push(place)
  }
  return places
}

/** From one place round the path to the other; the whole loop when they are the same. */
function pathBetween(path: readonly Point[], from: number, to: number): Point[] {
  return to > from ? path.slice(from, to + 1) : [...path.slice(from), ...path.slice(0, to + 1)]
}

/** The curved segments that cross another segment; neighbours may meet at their node. */
function crossingSegments(ring: readonly Point[], controls: readonly Line[]): number[] {
  const curves = controls.map(([c1, c2], segment) => {
    const a = ring[segment]!
    const b = ring[(segment + 1) % ring.length]!
    const points = c1 && c2 ? sampleCubicBezier17(a, c1, c2, b) : [a, b]
    return { segment, curved: points.length > 2, points, box: ringBounds(points) }
  })
  curves.sort((a, b) => a.box.minX - b.box.minX)
  const crossing = new Set<number>()
  // Of an outline that crosses itself everywhere, each pair would be looked at in full.
  const isSettled = ({ curved, segment }: { curved: boolean; segment: number }) =>
    !curved || crossing.has(segment)
  for (const [index, curve] of curves.entries()) {
    for (let later = index + 1; later < curves.length; later++) {
      const other = curves[later]!
      if (other.box.minX > curve.box.maxX) break
      if (isSettled(curve) && isSettled(other)) continue
      if (!linesCross(curve, other)) continue
      if (curve.curved) crossing.add(curve.segment)
      if (other.curved) crossing.add(other.segment)
    }
  }
  return [...crossing]
}

type BoxedLine = { points: Point[]; box: ReturnType<typeof ringBounds> }

function linesCross(a: BoxedLine, b: BoxedLine): boolean {
  if (b.box.minY > a.box.maxY || a.box.minY > b.box.maxY) return false
  for (let i = 1; i < a.points.length; i++) {
    const from = a.points[i - 1]!
    const to = a.points[i]!
    if (Math.max(from[0], to[0]) < b.box.minX || Math.min(from[0], to[0]) > b.box.maxX) continue
    if (Math.max(from[1], to[1]) < b.box.minY || Math.min(from[1], to[1]) > b.box.maxY) continue
    for (let j = 1; j < b.points.length; j++) {
      if (segmentsCross(from, to, b.points[j - 1]!, b.points[j]!)) return true
    }
  }
  return false
}
