/** A shape's geometry as it is drawn: its curves sampled, its path text, its band. */
import { ringCentroid } from '../../../course/geometry/canvas-geometry'
import { curvePathData, densifyClosedRing, ringPathData } from '../../../course/geometry/curve-path'
import type { Line, Point, Ring } from '../../../course/geometry/point'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { lineOutline } from '../../../course/layout/lines/river-outline'
import { catmullRomToBezier, cubicPoint, defaultTension, isClosed } from '../bezier/bezier-controls'
import { perRecord } from '../per-record'

/**
 * A curved edge gives 11 points between its ends and then its end point.
 */
const bezierSteps = 12
const defaultSegments = 8

const isBezierCurve = ({ curveEnabled, curveMode, bezierControls }: LayoutFeature) =>
  curveEnabled && (curveMode === 'bezier' || curveMode === 'arc') && !!bezierControls

/** The outline of an area, or the centre line of a line. */
export const sampledOutline = perRecord((shape: LayoutFeature): Point[] => {
  const { points, bezierControls, curveEnabled, curveTension, curveSegments } = shape
  if (isBezierCurve(shape) && points.length >= 2) {
    // Two points make no ring, so such a shape is sampled as one open curve.
    const closed = isClosed(shape) && points.length > 2
    return sampleBezier(points, bezierControls!, closed, bezierSteps)
  }
  // The shape's own array is handed out here, so callers must not change the result.
  if (!curveEnabled || points.length < 3) return points
  if (isClosed(shape)) return densifyClosedRing(points, curveTension, curveSegments)
  // The closed curve would run from the line's end back towards its start.
  const controls = catmullRomToBezier(points, curveTension ?? defaultTension, false)
  // At least two steps, since one would leave the edge straight; a setting of 1 counts as 2.
  const steps = Math.max(2, Math.round(curveSegments ?? defaultSegments))
  return sampleBezier(points, controls, false, steps)
})

/**
 * Each edge looks up the controls at its own index: two make a cubic curve, one a quadratic curve,
 * none a straight edge.
 */
function sampleBezier(
  points: readonly Point[],
  controls: readonly Line[],
  closed: boolean,
  steps: number,
): Point[] {
  const samples: Point[] = [points[0]!]
  const segments = closed ? points.length : points.length - 1
  for (let segment = 0; segment < segments; segment++) {
    const start = points[segment]!
    // Past the last point of a closed shape the edge runs back to the first.
    const end = points[segment + 1] ?? points[0]!
    const [c1, c2] = controls[segment] ?? []
    if (c1) {
      for (let step = 1; step < steps; step++) {
        const t = step / steps
        samples.push(c2 ? cubicPoint(start, [c1, c2], end, t) : quadraticPoint(start, c1, end, t))
      }
    }
    samples.push(end)
  }
  // The closing edge has just added the start again, and the ring is kept without that repeat.
  if (closed) samples.pop()
  return samples
}

/**
 * Halfway from [10, 0] to [10, 10] with control [15, 5], x is 2.5 + 7.5 + 2.5 = 12.5 and y is 0 +
 * 2.5 + 2.5 = 5.
 */
function quadraticPoint(start: Point, control: Point, end: Point, t: number): Point {
  const u = 1 - t
  const at = (axis: 0 | 1) => u * u * start[axis] + 2 * u * t * control[axis] + t * t * end[axis]
  return [at(0), at(1)]
}

/** Empty for dots. */
export const featurePathData = perRecord((shape: LayoutFeature): string => {
  const { points, bezierControls, curveEnabled, curveTension, curveSegments } = shape
  if (shape.renderType === 'point') return ''
  const closed = isClosed(shape)
  if (isBezierCurve(shape)) return curvePathData(points, bezierControls!, closed)
  // Open lines are written from their samples, already smoothed, so no curve settings go along.
  // Only closed shapes leave the smoothing to ringPathData.
  if (!closed) return ringPathData(sampledOutline(shape), null, false)
  return ringPathData(points, {
    enabled: curveEnabled,
    tension: curveTension,
    segments: curveSegments,
  })
})

/** The line as an area of the given width; its corners are not mitred. */
export function lineBandPolygon(points: readonly Point[], width: number): Ring {
  if (points.length < 2) return [...points]
  const left: Ring = []
  const right: Ring = []
  for (const [index, [x, y]] of points.entries()) {
    let [dx, dy] = [0, 0]
    // Adds the unit directions of the edges before and after the point, so a long edge does not
    // outweigh a short one. An end has just one edge.
    for (const [from, to] of [
      [points[index - 1], points[index]],
      [points[index], points[index + 1]],
    ]) {
      if (!from || !to) continue
      const length = Math.hypot(to[0] - from[0], to[1] - from[1])
      // Repeated points give no direction and would divide by zero.
      if (length === 0) continue
      dx += (to[0] - from[0]) / length
      dy += (to[1] - from[1]) / length
    }
    // Scales the summed direction to half the width. At a right-angled corner with width 4 the sum
    // is [1, 1] and reach is 2 / 1.41 = 1.41, so both sides lie 2 from the corner. If the line
    // turns straight back the sum is zero, and both sides fall on the point itself.
    const reach = width / 2 / (Math.hypot(dx, dy) || 1)
    left.push([x - dy * reach, y + dx * reach])
    right.push([x + dy * reach, y - dx * reach])
  }
  // The right side is reversed so that the ring goes out along one side and back along the other
  // without crossing.
  return [...left, ...right.reverse()]
}

/** Rivers drawn as lines are as wide as their water; nothing for any other shape. */
export const riverBand = perRecord((shape: LayoutFeature): Ring | undefined => {
  if (shape.surface !== 'river' || shape.renderType !== 'line') return undefined
  return lineOutline(sampledOutline(shape), shape)
})

export const riverBandPathData = perRecord((shape: LayoutFeature): string => {
  // An empty text means there is no band, as for any shape that is not a river line.
  const ring = riverBand(shape)
  return ring ? `M ${ring.map(([x, y]) => `${x} ${y}`).join(' L ')} Z` : ''
})

export const shapeCentroid = ({ points }: Pick<LayoutFeature, 'points'>): Point | null =>
  points.length > 0 ? ringCentroid(points) : null
