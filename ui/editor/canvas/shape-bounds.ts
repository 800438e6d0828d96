import { grownBox, isInBox, ringBounds } from '../../../course/geometry/canvas-geometry'
import type { AxisBox, Point } from '../../../course/geometry/point'
import type { LayoutFeature } from '../../../course/layout/records'
import { perRecord } from '../per-record'

/** The box round a shape's points and handles, which its Bezier curves never leave. */
export const shapeBounds = perRecord(({ points, bezierControls }: LayoutFeature): AxisBox => {
  const box = ringBounds(points)
  for (const entry of bezierControls ?? []) {
    for (const [x, y] of entry) {
      if (x < box.minX) box.minX = x
      if (x > box.maxX) box.maxX = x
      if (y < box.minY) box.minY = y
      if (y > box.maxY) box.maxY = y
    }
  }
  return box
})

/** Curves without handles swing out past their points. */
export function curveOvershoot(shape: LayoutFeature): number {
  if (!shape.curveEnabled || shape.bezierControls) return 0
  const { minX, minY, maxX, maxY } = shapeBounds(shape)
  return 0.25 * Math.max(maxX - minX, maxY - minY)
}

/** A quick no for most of a course's thousands of shapes. */
export const mayReach = (shape: LayoutFeature, point: Point, distance: number) =>
  isInBox(point, grownBox(shapeBounds(shape), distance + curveOvershoot(shape)))
