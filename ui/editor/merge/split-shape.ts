/** Cuts an area in two along the straight line between two of its nodes. */
import type { Line, Point } from '../../../course/geometry/point'
import { ringArea } from '../../../course/geometry/ring-area'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { isClosed, straightPair } from '../bezier/bezier-controls'
import { newShapeOf } from '../shape-transforms'

export interface SplitPiece {
  points: Point[]
  bezierControls?: Line[]
}

type Controls = readonly Line[] | undefined

/** In square metres. */
const leastArea = 0.01

/** Whether the nodes are neighbours on the closed outline. */
export function areAdjacentPoints(count: number, i: number, j: number): boolean {
  const apart = Math.abs(i - j)
  return count >= 2 && (apart === 1 || apart === count - 1)
}

export function splitPolygonAt(
  points: readonly Point[],
  i: number,
  j: number,
  bezierControls?: Controls,
): [SplitPiece, SplitPiece] | null {
  const count = points.length
  if (count < 4 || i === j || areAdjacentPoints(count, i, j)) return null
  const [low, high] = [Math.min(i, j), Math.max(i, j)]
  const inner = points.slice(low, high + 1)
  const outer = [...points.slice(high), ...points.slice(0, low + 1)]
  // Along a straight edge, one of them would have no area.
  if (ringArea(inner) < leastArea || ringArea(outer) < leastArea) return null
  if (bezierControls?.length !== count) return [{ points: inner }, { points: outer }]
  return [
    closedByChord(inner, bezierControls.slice(low, high)),
    closedByChord(outer, [...bezierControls.slice(high), ...bezierControls.slice(0, low)]),
  ]
}

const closedByChord = (points: Point[], controls: Line[]): SplitPiece => ({
  points,
  bezierControls: [...controls, straightPair(points.at(-1)!, points[0]!)],
})

/** Why the selected shapes cannot be split at the picked nodes; null when they can. */
export function splitBlockReason(
  shapes: readonly LayoutFeature[],
  [first, second]: readonly number[],
): string | null {
  const [shape, ...others] = shapes
  if (!shape || others.length > 0) return 'Select a single shape first.'
  if (!isClosed(shape)) return 'Split only works on polygon shapes.'
  if (shape.points.length < 4) return 'Shape needs at least 4 points to split.'
  if (first === undefined || second === undefined) {
    return 'Select two points on the same shape to split it.'
  }
  if (first === second) return 'Choose two different points.'
  if (areAdjacentPoints(shape.points.length, first, second)) {
    return 'Choose two non-adjacent points.'
  }
  return splitPolygonAt(shape.points, first, second)
    ? null
    : 'Those points do not produce two valid shapes.'
}

/** The first free name with a number after it, which is taken from then on. */
export function uniqueSuffixedName(base: string, taken: Set<string>): string {
  let number = 1
  while (taken.has(`${base}_${number}`)) number++
  const name = `${base}_${number}`
  taken.add(name)
  return name
}

/** The two shapes in place of one; null when the nodes give none. */
export function splitShape(
  shape: LayoutFeature,
  [i, j]: readonly number[],
  features: readonly LayoutFeature[],
): LayoutFeature[] | null {
  if (i === undefined || j === undefined) return null
  const pieces = splitPolygonAt(shape.points, i, j, shape.bezierControls)
  if (!pieces) return null
  const taken = new Set(features.flatMap(other => (other === shape ? [] : other.name)))
  return pieces.map(({ points, bezierControls }) => ({
    ...shape,
    ...newShapeOf(shape),
    name: uniqueSuffixedName(shape.name, taken),
    points,
    bezierControls,
  }))
}
