/** Gathers what an aerial picture of the large course shows, in canvas metres. */
import { type OsmElement, osmPoints } from '../../course/catalogs/osm-element'
import { ringBounds } from '../../course/geometry/canvas-geometry'
import { makeCanvasProjector } from '../../course/geometry/canvas-projection'
import { curvePathData } from '../../course/geometry/curve-path'
import type { Point } from '../../course/geometry/point'
import type { LayoutDocument, LayoutFeature } from '../../course/layout/layout-document'
import { riverOutline } from '../../course/layout/lines/river-outline'
import { projectSourcesToLayout } from '../../course/layout/project-sources'
import { sourcesFromRows } from '../../course/sources/trace/sources-from-rows'
import type { TraceInput } from '../../course/sources/trace/trace-input'
import { unpackTree } from '../../course/sources/trees/placed-tree'
import { decodeTreeTile } from '../../course/sources/trees/tree-tile-codec'
import type { Course } from '../stand-in/world/course/course'

export type Shape = {
  surface: string
  path: string
  /** A circle that holds it. */
  middle: Point
  reach: number
  /** Of a line, in metres. */
  width?: number
  /** Whichever way it runs longest. */
  turn?: number
}

/**
 * Plain data without methods, since it is handed over to the browser's page.
 */
export type CourseScene = {
  /** Fields, woods and quarters, below everything else. */
  land: Shape[]
  /**
   * In painting order, the lowest first.
   */
  shapes: Shape[]
  trees: [x: number, y: number, crown: number, isConifer: 0 | 1][]
}

/**
 * Takes the course's stored rows through the same steps as the course code does, sources first and
 * then the layout, so the pictures show what that code makes of them.
 */
export async function buildLayout(course: Course): Promise<LayoutDocument> {
  const { id, frame, holes, golf, rows } = course
  const input: TraceInput = {
    ...frame,
    directoryId: id,
    holeRoutings: holes.map(({ number, par, handicap, line }) => ({ number, par, handicap, line })),
  }
  const stored = { ...rows, golf, revision: course.revision }
  const { sources } = await sourcesFromRows(id, input, stored)
  return projectSourcesToLayout(sources, { input, layouts: holes.map(({ layout }) => layout) })
}

/**
 * Brings three kinds of data onto one canvas: the finished layout, trees and land cover in
 * degrees, and the practice course's own golf shapes. Everything is projected with the large
 * course's frame, the practice course too.
 */
export function sceneOf(course: Course, layout: LayoutDocument, practice: Course): CourseScene {
  const { frame, rows } = course
  // Map data goes through the frame's shift for it; tree tiles and the practice course are placed
  // without that shift.
  const mapped = makeCanvasProjector(frame, frame.canvasSize, frame.osmShiftMeters)
  const ground = makeCanvasProjector(frame, frame.canvasSize)
  // Layers name their features by id, and their order becomes the painting order. Each id in a
  // layer has to have its feature here, as the lookup below doesn't check.
  const byId = new Map(layout.features.map(feature => [feature.id, feature]))
  const elements = (table: string) => rows.map?.[table]?.elements ?? []
  const crowns: CourseScene['trees'] = []
  const addTree = ([x, y]: Point, crown: number, isConifer: boolean) =>
    crowns.push([cm(x), cm(y), crown, isConifer ? 1 : 0])
  for (const { tileY, tileX, trees, osmIds, taxa } of rows.treeTiles) {
    for (const record of decodeTreeTile(Buffer.from(trees, 'base64'), osmIds, taxa)) {
      const { lon, lat, crownM, leafType } = unpackTree({ y: tileY, x: tileX }, record)
      // A crown of 0 counts as unknown and becomes 5 metres.
      addTree(ground(lon, lat), crownM || 5, leafType === 'needleleaved')
    }
  }
  for (const { type, lon, lat, tags } of elements('trees')) {
    // Only single trees become crowns here. Areas in the same table are taken up by landOf as
    // woods.
    if (type !== 'node' || !lon || !lat) continue
    // Mapped trees get a crown between 4 and 8.4 metres, drawn from the digits of their longitude,
    // so it is the same each time. A longitude of 10 gives 100000000 % 45 = 10, hence 5 metres.
    const size = 4 + ((Math.abs(lon * 1e7) | 0) % 45) / 10
    addTree(mapped(lon, lat), size, tags?.leaf_type === 'needleleaved')
  }
  return {
    land: [...elements('landcover'), ...elements('trees')].flatMap(element =>
      landOf(element, mapped),
    ),
    shapes: [
      ...layout.layers
        .flatMap(({ featureIds }) => featureIds.map(id => byId.get(id)!))
        .map(shapeOf),
      ...practice.golf.flatMap(({ kind, rings }) => {
        // Kinds that aren't in the table below are left out, and only the outer, first ring of the
        // others is used.
        const surface = practiceSurfaces.get(kind)
        if (!surface) return []
        const points = rings[0]!.points.map(([lon, lat]) => ground(lon, lat))
        return { surface, path: pathOf(points), ...circleOf(points) }
      }),
    ],
    trees: crowns,
  }
}

/**
 * From the kinds in the golf rows to the surfaces the painter knows.
 */
const practiceSurfaces = new Map(Object.entries({ green: 'green', bunker: 'sand', tee: 'tee' }))

/**
 * Whole centimetres keep the scene small on its way to the page.
 */
const cm = (metres: number) => Math.round(metres * 100) / 100
const pathOf = (points: readonly Point[]) => curvePathData(points, [])

/**
 * Turns an area with its members into one shape, all rings in a single path, so that the even-odd
 * fill leaves inner rings open. Gives an empty list for what isn't an area.
 */
function landOf(element: OsmElement, project: (lon: number, lat: number) => Point): Shape[] {
  const { tags, geometry, members } = element
  // The first tag present wins, so a park with a land use is painted by its land use.
  const surface = tags?.landuse ?? tags?.natural ?? tags?.leisure ?? tags?.amenity
  const rings = [geometry, ...(members ?? []).map(member => member?.geometry)]
    .map(osmPoints)
    .filter(ring => ring.length > 3)
    .map(ring => ring.map(([lon, lat]) => project(lon, lat)))
  // Single trees are already among the crowns. Rings of three points or fewer were dropped above,
  // as a closed ring needs at least four.
  if (typeof surface !== 'string' || surface === 'tree' || rings.length === 0) return []
  return [
    {
      surface,
      path: rings.map(pathOf).join(' '),
      turn: turnOf(rings[0]!),
      ...circleOf(rings.flat()),
    },
  ]
}

/**
 * A line keeps its width and gets no turn, an area the other way round. The painter tells the two
 * apart by the width alone.
 */
function shapeOf(feature: LayoutFeature): Shape {
  const { surface, points, bezierControls, curveEnabled, renderType, strokeWidth = 1 } = feature
  const isLine = renderType === 'line'
  // A river drawn as a line becomes an area if an outline can be made for it; otherwise it stays a
  // stroke.
  const river = isLine ? riverOutline(feature) : null
  if (river) return { surface, path: pathOf(river), ...circleOf(river) }
  const path = curvePathData(points, (curveEnabled && bezierControls) || [], !isLine)
  return {
    surface,
    path,
    ...circleOf(points),
    ...(isLine ? { width: strokeWidth } : { turn: turnOf(points) }),
  }
}

/** The direction between the two points that lie farthest apart. */
function turnOf(points: readonly Point[]): number {
  const [first] = points
  // Goes to the point farthest from the first, then to the one farthest from that, instead of
  // comparing every pair. In a rectangle of 30 by 10 that finds a diagonal, 0.32 radians off the
  // long side.
  const farthest = (from: Point) =>
    points.reduce((best, point) => (distance(from, point) > distance(from, best) ? point : best))
  // Without points there is no direction, and reduce would throw on the empty list.
  if (!first) return 0
  const start = farthest(first)
  const end = farthest(start)
  return Math.round(Math.atan2(end[1] - start[1], end[0] - start[0]) * 100) / 100
}

/**
 * Half the diagonal of the bounding box: an area of 30 by 40 metres gets a reach of 25. The circle
 * isn't the tightest, but it holds all the points.
 */
function circleOf(points: readonly Point[]): Pick<Shape, 'middle' | 'reach'> {
  const { minX, minY, maxX, maxY } = ringBounds(points)
  const reach = Math.hypot(maxX - minX, maxY - minY) / 2
  return { middle: [cm((minX + maxX) / 2), cm((minY + maxY) / 2)], reach: cm(reach) }
}

const distance = ([ax, ay]: Point, [bx, by]: Point) => Math.hypot(ax - bx, ay - by)
