/** What a press on the map takes. Distances are canvas metres. */
import { isGroundBandSurface } from '../../../course/catalogs/surfaces/draw-targets'
import {
  nearestOnSegment,
  pointSegmentDistance,
  ringBounds,
} from '../../../course/geometry/canvas-geometry'
import type { Point } from '../../../course/geometry/point'
import { pointInRing } from '../../../course/geometry/point-in-ring'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import type { ImageryOverlay } from '../../map/canvas-assets'
import { cubicPoint, isClosed, isPair, validControls } from '../bezier/bezier-controls'
import { type NodeHandle, nodeHandles } from '../bezier/node-types'
import { nearCircle, nearPolyline, nearRing, pointDistance } from '../canvas/hit-tests'
import { lineHalfExtent } from '../canvas/line-half-extent'
import { mayReach } from '../canvas/shape-bounds'
import { sampledOutline, shapeCentroid } from '../canvas/shape-outline'
import { outlineStrokeWidth, pointRadiusOf } from '../canvas/shape-style'
import { isOutlineSurface } from '../canvas/surface-kinds'

/** The topmost picture under the point that a drag would move. */
export function pickOverlay(
  overlays: readonly ImageryOverlay[],
  canvasSize: number,
  point: Point,
): ImageryOverlay | undefined {
  return overlays.findLast(overlay => {
    const { visible, locked, url, tiles, scale = 1, aspect = 1, rotationDeg = 0 } = overlay
    if (!visible || locked || !(url || tiles?.length)) return false
    const width = canvasSize * scale
    const height = width * aspect
    const angle = (rotationDeg * Math.PI) / 180
    const dx = point[0] - (overlay.offsetX + width / 2)
    const dy = point[1] - (overlay.offsetY + height / 2)
    const x = dx * Math.cos(angle) + dy * Math.sin(angle)
    const y = dy * Math.cos(angle) - dx * Math.sin(angle)
    return Math.abs(x) <= width / 2 && Math.abs(y) <= height / 2
  })
}

export function pickHandle(
  shape: LayoutFeature,
  node: number,
  point: Point,
  reach: number,
): NodeHandle | undefined {
  const distance = ({ position }: NodeHandle) => pointDistance(position, point)
  const [nearest] = nodeHandles(shape, node).toSorted((a, b) => distance(a) - distance(b))
  return nearest && distance(nearest) <= reach ? nearest : undefined
}

/** The marks on a small shape would leave nothing of it to drag: its nodes are for a closer look. */
export function isCoveredByNodes({ points }: LayoutFeature, pointRadius: number): boolean {
  if (points.length < 3) return false
  const { minX, minY, maxX, maxY } = ringBounds(points)
  return Math.max(maxX - minX, maxY - minY) < 6 * pointRadius
}

export interface PickedVertex {
  shape: LayoutFeature
  index: number
}

/** The nearest vertex; of equally near ones a selected shape's, then the one drawn higher. */
export function pickVertex(
  shapes: readonly LayoutFeature[],
  selected: ReadonlySet<string>,
  point: Point,
  reach: number,
  pointRadius: number,
): PickedVertex | undefined {
  // The ground lies round everything, and has its vertices there.
  const isMeant = (shape: LayoutFeature) =>
    (selected.has(shape.id) || !isGroundBandSurface(shape.surface)) &&
    !isCoveredByNodes(shape, pointRadius)
  let found: PickedVertex | undefined
  let nearest = reach
  for (const shape of shapes) {
    if (!mayReach(shape, point, nearest) || !isMeant(shape)) continue
    for (const [index, vertex] of shape.points.entries()) {
      const distance = pointDistance(vertex, point)
      if (distance > nearest) continue
      const isTie = distance === nearest && found && found.shape !== shape
      if (isTie && selected.has(found!.shape.id) && !selected.has(shape.id)) continue
      found = { shape, index }
      nearest = distance
    }
  }
  return found
}

/** Lines and dots first, since an area around them would always win. Shapes are in paint order. */
export function pickShape(
  shapes: readonly LayoutFeature[],
  point: Point,
  reach: number,
  lineWidth: number,
): LayoutFeature | undefined {
  const isArea = ({ renderType = 'polygon' }: LayoutFeature) => renderType === 'polygon'
  const markWithin = (distance: number) =>
    shapes.findLast(shape => !isArea(shape) && touchesMark(shape, point, distance))
  // Seen from afar, the sidewalks of a road are within reach of all of it.
  return (
    markWithin(0) ??
    markWithin(reach) ??
    shapes.findLast(shape => isArea(shape) && touchesArea(shape, point, reach, lineWidth))
  )
}

function touchesMark(shape: LayoutFeature, point: Point, reach: number): boolean {
  if (shape.renderType === 'point') {
    const centre = shapeCentroid(shape)
    return !!centre && nearCircle(point, centre, pointRadiusOf(shape), reach)
  }
  const distance = reach + lineHalfExtent(shape)
  return mayReach(shape, point, distance) && nearPolyline(point, sampledOutline(shape), distance)
}

function touchesArea(
  shape: LayoutFeature,
  point: Point,
  reach: number,
  lineWidth: number,
): boolean {
  if (!isOutlineSurface(shape.surface)) {
    return mayReach(shape, point, 0) && pointInRing(point, sampledOutline(shape))
  }
  const distance = reach + outlineStrokeWidth(shape, lineWidth) / 2
  return mayReach(shape, point, distance) && nearRing(point, sampledOutline(shape), distance)
}

const samplesPerSegment = 12

/** Where a new vertex would go into the outline: its place in the list and on the map. */
export function findInsertion(
  shape: LayoutFeature,
  point: Point,
  reach: number,
): { index: number; position: Point } | undefined {
  const { points, renderType } = shape
  if (renderType === 'point' || points.length < 2 || !mayReach(shape, point, reach))
    return undefined
  const controls = validControls(shape)
  const segments = isClosed(shape) ? points.length : points.length - 1
  let nearest = reach
  let found: { index: number; position: Point } | undefined
  for (let segment = 0; segment < segments; segment++) {
    const start = points[segment]!
    const end = points[(segment + 1) % points.length]!
    const pair = controls?.[segment]
    const steps = isPair(pair) ? samplesPerSegment : 1
    let from = start
    for (let step = 1; step <= steps; step++) {
      const to = isPair(pair) ? cubicPoint(start, pair, end, step / steps) : end
      const distance = pointSegmentDistance(point, from, to)
      if (distance <= nearest) {
        nearest = distance
        found = { index: segment + 1, position: nearestOnSegment(point, from, to) }
      }
      from = to
    }
  }
  return found
}
