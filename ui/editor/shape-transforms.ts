/** Moves, turns and sizes shapes; an outline's handles go with its nodes. */
import { fullCircle, turnRoof } from '../../course/catalogs/buildings/roof-tags'
import type { OsmTags } from '../../course/catalogs/osm-element'
import { sampleBezierPath } from '../../course/geometry/bezier'
import { ringBounds } from '../../course/geometry/canvas-geometry'
import { densifyClosedRing } from '../../course/geometry/curve-path'
import { lineLength, nodeDistances } from '../../course/geometry/line-distance'
import { offsetRing } from '../../course/geometry/offset-ring'
import type { Point, Ring } from '../../course/geometry/point'
import type { LayoutFeature } from '../../course/layout/layout-document'
import { newSplineId } from '../../course/layout/provisional-ids'
import { isPlacedObjectTags } from '../../course/sources/map/placed-objects'
import { between, isClosed } from './bezier/bezier-controls'
import type { FeatureUpdates } from './editor-state'
import { nextShapeName, type ShapeNames } from './next-shape-name'

type Place = (point: Point) => Point

export function placeShape(shape: LayoutFeature, place: Place): LayoutFeature {
  return {
    ...shape,
    points: shape.points.map(place),
    ...(shape.bezierControls && {
      bezierControls: shape.bezierControls.map(entry => entry.map(place)),
    }),
  }
}

export const movedBy =
  (dx: number, dy: number): Place =>
  ([x, y]) => [x + dx, y + dy]

export const scaledAbout =
  ([cx, cy]: Point, scale: number): Place =>
  ([x, y]) => [cx + (x - cx) * scale, cy + (y - cy) * scale]

/** Clockwise on the screen. */
function turnedAbout([cx, cy]: Point, degrees: number): Place {
  const angle = (degrees * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  return ([x, y]) => [cx + (x - cx) * cos - (y - cy) * sin, cy + (x - cx) * sin + (y - cy) * cos]
}

/** From -180 to below 180, to a tenth. */
export const normaliseYaw = (yaw: number) => Math.round((fullCircle(yaw + 180) - 180) * 10) / 10

const turnedTags = (tags: OsmTags, degrees: number) =>
  isPlacedObjectTags(tags)
    ? { ...tags, yaw: String(normaliseYaw((Number(tags.yaw) || 0) + degrees)) }
    : turnRoof(tags, degrees)

export function turnedShape(shape: LayoutFeature, centre: Point, degrees: number): LayoutFeature {
  const { osmTags } = shape
  return {
    ...placeShape(shape, turnedAbout(centre, degrees)),
    ...(osmTags && { osmTags: turnedTags(osmTags, degrees) }),
  }
}

/** The middle of the box round all nodes and handles of the shapes. */
export function centreOfShapes(shapes: readonly LayoutFeature[]): Point | undefined {
  const points = shapes.flatMap(({ points, bezierControls = [] }) => [
    ...points,
    ...bezierControls.flat(),
  ])
  if (points.length === 0) return undefined
  const { minX, minY, maxX, maxY } = ringBounds(points)
  return [(minX + maxX) / 2, (minY + maxY) / 2]
}

/** An area grown by the distance, or shrunk when it is negative; none for other shapes. */
export function offsetFeature(shape: LayoutFeature, distance: number): LayoutFeature | undefined {
  const { points, curveEnabled, curveMode, bezierControls } = shape
  if (!isClosed(shape)) return undefined
  const isBezier = (curveMode === 'bezier' || curveMode === 'arc') && !!bezierControls?.length
  if (curveEnabled && isBezier) {
    const moved = grownRing(points, distance)
    if (moved?.length !== points.length) return undefined
    return {
      ...shape,
      points: moved,
      bezierControls: bezierControls.map((entry, segment) => {
        const [before, after] = [points[segment], moved[segment]]
        if (!before || !after) return entry
        return entry.map(movedBy(after[0] - before[0], after[1] - before[1]))
      }),
    }
  }

  const outline = drawnRing(shape, isBezier)
  if (outline.length < 3) return undefined
  const moved = grownRing(outline, distance)
  if (!moved || moved.length < 3) return undefined
  return {
    ...shape,
    points: resampleRing(moved, Math.max(3, points.length)),
    bezierControls: undefined,
  }
}

/** None for a ring shrunk by more than there is of it, which would come out large on the other side. */
function grownRing(ring: Ring, distance: number): Ring | undefined {
  const moved = offsetRing(ring, distance)
  if (!moved || distance >= 0) return moved
  // Edges that run backwards now count against the others.
  let length = 0
  for (const [index, [x, y]] of ring.entries()) {
    const next = (index + 1) % ring.length
    const [east, south] = [ring[next]![0] - x, ring[next]![1] - y]
    const [from, to] = [moved[index]!, moved[next]!]
    const whole = Math.hypot(east, south)
    if (whole > 0) length += ((to[0] - from[0]) * east + (to[1] - from[1]) * south) / whole
  }
  return length > 0 ? moved : undefined
}

function drawnRing(shape: LayoutFeature, isBezier: boolean): Ring {
  const { points, curveEnabled, curveTension, curveSegments, bezierControls = [] } = shape
  if (points.length < 3) return points
  if (isBezier) {
    const entries = points.map((_, segment) => bezierControls[segment] ?? [])
    return sampledByLength(sampleBezierPath(points, entries, finestSteps))
  }
  return curveEnabled ? densifyClosedRing(points, curveTension, curveSegments) : points
}

const finestSteps = 48
const metresPerSample = 2

function sampledByLength(ring: Ring): Ring {
  const length = lineLength([...ring, ring[0]!])
  const count = Math.min(512, Math.max(64, Math.ceil(length / metresPerSample)))
  return resampleRing(ring, count)
}

/** The closed ring with as many points as asked for, evenly along its edge. */
export function resampleRing(ring: Ring, count: number): Ring {
  const first = ring[0]
  if (!first || count <= 0) return []
  if (ring.length === count) return ring
  const closed = [...ring, first]
  const distances = nodeDistances(closed)
  const length = distances.at(-1)!
  if (length <= 1e-6) return ring.slice(0, count)
  let edge = 1
  return Array.from({ length: count }, (_, k): Point => {
    const target = (length * k) / count
    while (edge < ring.length && distances[edge]! < target) edge++
    const start = distances[edge - 1]!
    const size = distances[edge]! - start
    const share = size <= 1e-6 ? 0 : (target - start) / size
    return between(closed[edge - 1]!, closed[edge]!, share)
  })
}

/** What of a shape is its own, though it was made of others. */
export const newShapeOf = (...shapes: readonly LayoutFeature[]) => ({
  id: newSplineId(),
  madeOf: shapes.flatMap(({ id, madeOf = [id] }) => madeOf),
})

export function duplicateShape(
  source: LayoutFeature,
  dx: number,
  dy: number,
  names: ShapeNames,
): LayoutFeature {
  return {
    ...placeShape(source, movedBy(dx, dy)),
    ...newShapeOf(source),
    name: nextShapeName(source.surface, names),
  }
}

/** A wider shape to lie under its source, so that it shows as a band round it. */
export function extrudeShape(
  source: LayoutFeature,
  distance: number,
  updates: FeatureUpdates,
  names: ShapeNames,
): LayoutFeature | undefined {
  const geometry = offsetFeature(source, distance)
  if (!geometry) return undefined
  const surface = updates.surface ?? source.surface
  return {
    ...geometry,
    ...updates,
    ...newShapeOf(source),
    name: nextShapeName(surface, names),
    surface,
    layerId: source.layerId,
    visible: source.visible,
  }
}
