import { sampleBezierPath } from '../../../course/geometry/bezier'
import { closeRing, openRing } from '../../../course/geometry/canvas-geometry'
import { densifyClosedRing } from '../../../course/geometry/curve-path'
import type { Ring } from '../../../course/geometry/point'
import type { GolfShapeRing } from '../../../course/sources/golf/golf-shape'

export type CurvedRing = Pick<GolfShapeRing, 'points' | 'curve'>

/** The outline with its curves, for whoever reads points alone. */
export function drawnOutline({ points, curve }: CurvedRing): Ring {
  if (!curve?.curveEnabled) return points
  return closeRing(
    curve.bezierControls
      ? sampleBezierPath(points, curve.bezierControls)
      : densifyClosedRing(openRing(points)),
  )
}
