import { grownBox, isInBox, ringBounds } from '../../../course/geometry/canvas-geometry'
import type { Point } from '../../../course/geometry/point'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { perRecord } from '../per-record'

/** The box round a shape's points and handles, which its Bezier curves never leave. */
export const shapeBounds = perRecord(({ points, bezierControls = [] }: LayoutFeature) =>
  ringBounds([points, ...bezierControls].flat()),
)

/** Curves without handles swing out past their points. */
export function curveOvershoot(shape: LayoutFeature): number {
  if (!shape.curveEnabled || shape.bezierControls) return 0
  const { minX, minY, maxX, maxY } = shapeBounds(shape)
  return 0.25 * Math.max(maxX - minX, maxY - minY)
}

/** A quick no for most of a course's thousands of shapes. */
export const mayReach = (shape: LayoutFeature, point: Point, distance: number) =>
  isInBox(point, grownBox(shapeBounds(shape), distance + curveOvershoot(shape)))
