/** Puts the rings of golf shapes on the canvas. */

import { isClosedRing } from '../../catalogs/osm-element'
import type { Frame } from '../../geometry/frame'
import type { Line, Point, Projector, Ring } from '../../geometry/point'
import type { CurveRecord } from '../document/prepared-sources'
import type { GolfShape, GolfShapeRing } from './golf-shape'

/** Names a canvas, so that points stored for it are not used on another. */
export function canvasKeyOf(
  center: Frame['center'],
  canvasSize: number,
  outputCrs: Frame['outputCrs'],
): string {
  return [center[0], center[1], canvasSize, outputCrs ?? ''].join(',')
}

export type GolfCanvas = {
  /** With the map's offset. */
  project: Projector
  /** Without it: for what was traced on the ground survey. */
  projectGround: Projector
  canvasKey?: string
}

export type RingPlacer = {
  project: (points: Line) => Line
  place: (ring: GolfShapeRing) => Ring
  /** The ring's saved curve with its controls on the canvas. */
  curveOf: (ring: GolfShapeRing) => CurveRecord | undefined
}

export function ringPlacer({ measured }: GolfShape, canvas: GolfCanvas): RingPlacer {
  const onSurvey = measured === 'lidar'
  const projector = onSurvey ? canvas.projectGround : canvas.project
  const project = (points: Line) => projectWhole(points, projector)
  const storedFor = ({ canvas: stored, points }: GolfShapeRing) => {
    const fits =
      onSurvey &&
      canvas.canvasKey !== undefined &&
      stored?.at === canvas.canvasKey &&
      stored.points.length === points.length
    return fits ? stored : undefined
  }
  return {
    project,
    place: ring => {
      const stored = storedFor(ring)
      return stored ? cachedCanvasPoints(stored.points, ring.points) : project(ring.points)
    },
    curveOf: ring => {
      if (!ring.curve) return undefined
      const { bezierControls, ...curve } = ring.curve
      if (!bezierControls) return curve
      const stored = storedFor(ring)?.bezierControls
      return { ...curve, bezierControls: stored ?? bezierControls.map(project) }
    },
  }
}

/** One point that cannot be placed would spoil the whole course, so its line is left out. */
function projectWhole(points: Line, projector: Projector): Line {
  const isPlace = (point: Point) => point.every(Number.isFinite)
  if (!points.every(isPlace)) return []
  const placed = points.map(([lon, lat]) => projector(lon, lat))
  return placed.every(isPlace) ? placed : []
}

function cachedCanvasPoints(stored: Ring, points: Ring): Ring {
  const copy = stored.map(([x, y]): Point => [x, y])
  // Rounding may have pulled the two ends apart.
  if (isClosedRing(points) && copy.length >= 2) copy[copy.length - 1] = [...copy[0]!]
  return copy
}
