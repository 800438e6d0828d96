import { pointSegmentDistance, ringBounds } from './canvas-geometry'
import type { AxisBox, Point } from './point'

const edgesPerPart = 8
/** Rounding must not decide which edges are looked at. */
const marginM = 1e-6

/** A run of the ring's edges, halved until it is short. */
type Part = { box: AxisBox; line: Point[]; halves?: [Part, Part] }

/**
 * Answers as `distanceToRing` does, for asking about very many points of one ring: runs
 * of edges that lie farther away than the nearest one found are passed over.
 */
export function outlineDistance(ring: readonly Point[]): (point: Point) => number {
  const outline = partOf(ring.length > 0 ? [...ring, ring[0]!] : [])
  return point => nearestIn(outline, point, Infinity)
}

function partOf(line: Point[]): Part {
  const box = ringBounds(line)
  if (line.length <= edgesPerPart + 1) return { box, line }
  const middle = line.length >> 1
  return { box, line: [], halves: [partOf(line.slice(0, middle + 1)), partOf(line.slice(middle))] }
}

function nearestIn({ line, halves }: Part, point: Point, known: number): number {
  let nearest = known
  for (let index = 1; index < line.length; index++) {
    nearest = Math.min(nearest, pointSegmentDistance(point, line[index - 1]!, line[index]!))
  }
  if (!halves) return nearest
  const [first, second] = halves
  const toFirst = distanceToBox(point, first.box)
  const toSecond = distanceToBox(point, second.box)
  const [near, far] = toFirst <= toSecond ? halves : [second, first]
  if (Math.min(toFirst, toSecond) <= nearest + marginM) nearest = nearestIn(near, point, nearest)
  if (Math.max(toFirst, toSecond) <= nearest + marginM) nearest = nearestIn(far, point, nearest)
  return nearest
}

function distanceToBox([x, y]: Point, { minX, minY, maxX, maxY }: AxisBox): number {
  const dx = Math.max(minX - x, 0, x - maxX)
  const dy = Math.max(minY - y, 0, y - maxY)
  return Math.sqrt(dx * dx + dy * dy)
}
