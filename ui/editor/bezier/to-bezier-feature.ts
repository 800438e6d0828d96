import type { LayoutFeature } from '../../../course/layout/layout-document'
import { isStraightSurface } from '../canvas/surface-kinds'
import { perRecord } from '../per-record'
import { catmullRomToBezier, isClosed, straightControls } from './bezier-controls'

/**
 * The shape in the form in which areas are edited. The same record always gives the same
 * result: whoever compares two documents would otherwise find every shape changed.
 */
export const toBezierFeature = perRecord((shape: LayoutFeature): LayoutFeature => {
  const { surface, points, curveEnabled, curveMode, bezierControls, curveTension = 0.5 } = shape
  if (!isClosed(shape) || points.length < 3 || isStraightSurface(surface)) return shape
  const isBezier = curveMode === 'bezier' || curveMode === 'arc'
  if (curveEnabled && isBezier && bezierControls?.length) {
    return curveMode === 'bezier' ? shape : { ...shape, curveMode: 'bezier' }
  }
  return {
    ...shape,
    curveEnabled: true,
    curveMode: 'bezier',
    bezierControls: curveEnabled
      ? catmullRomToBezier(points, curveTension, true)
      : straightControls(points),
  }
})
