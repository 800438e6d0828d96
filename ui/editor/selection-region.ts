/** Boxes and brush strokes on the map, and which shapes they cover. */
import {
  boxesMeet,
  grownBox,
  isInBox,
  pointSegmentDistance,
} from '../../course/geometry/canvas-geometry'
import type { AxisBox, Point } from '../../course/geometry/point'
import { pointInRing } from '../../course/geometry/point-in-ring'
import type { LayoutFeature } from '../../course/layout/layout-document'
import { curveOvershoot, shapeBounds } from './canvas/shape-bounds'
import { sampledOutline } from './canvas/shape-outline'
import { isOutlineSurface } from './canvas/surface-kinds'
import type { RegionOperation, SelectionRegion } from './editor-inputs'

type Box = Extract<SelectionRegion, { kind: 'box' }>

export const boxRegion = ([ax, ay]: Point, [bx, by]: Point): Box => ({
  kind: 'box',
  minX: Math.min(ax, bx),
  minY: Math.min(ay, by),
  maxX: Math.max(ax, bx),
  maxY: Math.max(ay, by),
})

export function regionContainsPoint(region: SelectionRegion, x: number, y: number): boolean {
  if (region.kind === 'box') {
    return x >= region.minX && x <= region.maxX && y >= region.minY && y <= region.maxY
  }
  const reach = region.radius ** 2
  return region.stamps.some(([sx, sy]) => (sx - x) ** 2 + (sy - y) ** 2 <= reach)
}

export function segmentTouchesRegion(region: SelectionRegion, a: Point, b: Point): boolean {
  if (regionContainsPoint(region, ...a) || regionContainsPoint(region, ...b)) return true
  if (region.kind === 'brush') {
    return region.stamps.some(stamp => pointSegmentDistance(stamp, a, b) <= region.radius)
  }
  const corners = cornersOf(region)
  return corners.some((corner, index) => segmentsCross(a, b, corner, corners[(index + 1) % 4]!))
}

const cornersOf = ({ minX, minY, maxX, maxY }: Box): Point[] => [
  [minX, minY],
  [maxX, minY],
  [maxX, maxY],
  [minX, maxY],
]

/** Touching does not count. */
function segmentsCross(a: Point, b: Point, c: Point, d: Point): boolean {
  const side = (p: Point, q: Point, r: Point) =>
    (q[0] - p[0]) * (r[1] - p[1]) - (q[1] - p[1]) * (r[0] - p[0])
  return side(a, b, c) * side(a, b, d) < 0 && side(c, d, a) * side(c, d, b) < 0
}

export function shapeInRegion(
  region: SelectionRegion,
  points: readonly Point[],
  kind: 'point' | 'line' | 'area',
): boolean {
  if (points.length === 0) return false
  if (kind === 'point') {
    const mean = (axis: 0 | 1) =>
      points.reduce((sum, point) => sum + point[axis], 0) / points.length
    return regionContainsPoint(region, mean(0), mean(1))
  }
  const isTouched = points.some((point, index) => {
    const next = points[index + 1] ?? (kind === 'area' ? points[0] : undefined)
    return next ? segmentTouchesRegion(region, point, next) : regionContainsPoint(region, ...point)
  })
  if (isTouched || kind === 'line' || points.length < 3) return isTouched
  // A region well inside a large area touches none of its edges.
  const inside: Point[] =
    region.kind === 'brush'
      ? region.stamps
      : [[(region.minX + region.maxX) / 2, (region.minY + region.maxY) / 2]]
  return inside.some(point => pointInRing(point, points))
}

/** Of an outline without fill only the outline itself counts. */
export function regionCovers(whole: SelectionRegion, shape: LayoutFeature): boolean {
  const region = partNear(whole, grownBox(shapeBounds(shape), curveOvershoot(shape)))
  if (!region) return false
  const { renderType = 'polygon', surface } = shape
  const outline = sampledOutline(shape)
  if (renderType !== 'polygon') return shapeInRegion(region, outline, renderType)
  return isOutlineSurface(surface)
    ? shapeInRegion(region, [...outline, ...outline.slice(0, 1)], 'line')
    : shapeInRegion(region, outline, 'area')
}

/** A long stroke has thousands of stamps, and a course thousands of shapes. */
function partNear(region: SelectionRegion, box: AxisBox): SelectionRegion | undefined {
  if (region.kind === 'box') return boxesMeet(region, box) ? region : undefined
  const reach = grownBox(box, region.radius)
  const stamps = region.stamps.filter(stamp => isInBox(stamp, reach))
  return stamps.length > 0 ? { ...region, stamps } : undefined
}

export function combineSelection(
  current: readonly string[],
  hits: readonly string[],
  operation: RegionOperation,
): string[] {
  if (operation === 'add') return [...new Set([...current, ...hits])]
  const taken = new Set(hits)
  return current.filter(id => !taken.has(id))
}

/** The stroke drawn on to the point, its stamps half a radius apart. */
export function extendBrushStroke(stamps: readonly Point[], point: Point, radius: number): Point[] {
  const last = stamps.at(-1)
  if (!last) return [point]
  const spacing = Math.max(radius / 2, 1e-6)
  const distance = Math.hypot(point[0] - last[0], point[1] - last[1])
  if (distance < spacing) return [...stamps]
  const count = Math.ceil(distance / spacing)
  const added = Array.from({ length: count }, (_, index): Point => {
    const t = (index + 1) / count
    return [last[0] + (point[0] - last[0]) * t, last[1] + (point[1] - last[1]) * t]
  })
  return [...stamps, ...added]
}
