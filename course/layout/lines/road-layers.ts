/** Roads, paths and steps, one layer for each surface. */
import { isCartPath } from '../../catalogs/buildings/osm-tags'
import type { OsmTags } from '../../catalogs/osm-element'
import type { GroundSettingsView } from '../../catalogs/surfaces/ground-settings'
import {
  classifySurface,
  osmSurfaceClass,
  roadSurfaces,
} from '../../catalogs/surfaces/surface-classes'
import { surfacePalette } from '../../catalogs/surfaces/surface-palette'
import { lineSurfaceWidths } from '../../catalogs/surfaces/surface-widths'
import { clipLineToBox } from '../../geometry/canvas-geometry'
import type { AxisBox, Line } from '../../geometry/point'
import {
  copyRingProvenance,
  markTracedRing,
  ringPointListId,
} from '../../sources/document/shape-provenance'
import { addFeature, addLayer, type BuildContext } from '../build-context'
import { fitLineCurve } from '../curve-fitting'
import { roadWidthOf } from './road-width'

/**
 * Surface is the key that picks the layer, so an entry whose surface has no name in roadLayerNames
 * is not drawn by addRoadLayers.
 */
export interface RoadEntry {
  surface: string
  points: Line
  tags?: OsmTags
  osmRef?: string
  isCartPath?: boolean
  /** Missing where the surface and tags decide. */
  widthM?: number
}

/** By surface, bottom first. */
export const roadLayerNames = new Map([
  ['dirt', 'OSM Dirt Paths'],
  ['gravel', 'OSM Gravel Paths'],
  ['asphalt', 'OSM Asphalt Paths'],
  ['concrete', 'OSM Concrete Paths'],
  ['steps', 'OSM Steps'],
  ['steps_metal', 'OSM Steps (metal)'],
  ['steps_wood', 'OSM Steps (wood)'],
  ['track', 'OSM Tracks'],
  ['service_road', 'OSM Service Roads'],
  ['road', 'OSM Roads'],
  ['street', 'OSM Streets'],
  ['boulevard', 'OSM Boulevards'],
  ['motorway', 'OSM Motorways'],
])

/** In the order that settles a tie between equally common surfaces. */
const cartPathSurfaces = ['concrete', 'asphalt', 'gravel', 'dirt']
/**
 * Applies only when neither the path, the course nor the caller gives a width.
 */
const cartPathWidthM = 2

/**
 * The surface is checked as well as the tag, so a line with one of the road surfaces is never
 * taken for a sidewalk.
 */
export function isSidewalk({ surface, points, tags }: RoadEntry): boolean {
  return points.length >= 2 && !roadSurfaces.includes(surface) && tags?.footway === 'sidewalk'
}

/**
 * Joins tagged roads with plain path lines, settles the cart paths, then fills one layer per
 * surface. Only the path lines are clipped here; they all count as cart paths and start out as
 * concrete.
 */
export function addRoadLayers(
  build: BuildContext,
  roadLines: readonly RoadEntry[],
  pathLines: readonly Line[],
  usualPathWidthM?: number,
): void {
  // Cart paths are resolved before the entries are grouped, because that can change the surface
  // and with it the layer.
  const entries = resolveCartPaths(
    [
      ...roadLines.map(line => ({
        ...line,
        isCartPath: isCartPath(line.tags),
      })),
      ...clippedLines(pathLines, build.clipBounds).map(points => ({
        surface: 'concrete',
        points,
        isCartPath: true,
      })),
    ],
    build.settings,
    usualPathWidthM,
  )
  // A map iterates in insertion order, so the order of roadLayerNames is the order in which the
  // layers are added.
  for (const [surface, layerName] of roadLayerNames) {
    const own = entries.filter(entry => entry.surface === surface)
    if (own.length > 0) addRoadLayer(build, layerName, surface, own)
  }
}

function clippedLines(lines: readonly Line[], box: AxisBox | null | undefined): Line[] {
  if (!box) return [...lines]
  return lines.flatMap(line => {
    const pieces = clipLineToBox(line, box)
    // Clipping returns new point lists, so the provenance has to be copied over. That happens only
    // when a single piece remains; several pieces go on without it.
    return pieces.length === 1 ? [copyRingProvenance(pieces[0]!, line)] : pieces
  })
}

/** Gives cart paths the surface and width that the course or the path itself asks for. */
export function resolveCartPaths(
  entries: readonly RoadEntry[],
  settings: Pick<GroundSettingsView, 'path'>,
  usualWidthM = cartPathWidthM,
): RoadEntry[] {
  const course = settings.path()
  // The course's setting comes first, then the surface most cart paths are tagged with, then
  // concrete. If three paths are tagged asphalt and one concrete, asphalt becomes the course
  // surface.
  const courseSurface = course.surface ?? mostTaggedSurface(entries) ?? 'concrete'
  return entries.map(entry => {
    // Everything else passes through unchanged and keeps its own surface and width.
    if (!entry.isCartPath) return entry
    const { points, tags } = entry
    const id = ringPointListId(points)
    // Without an id, the path has no settings of its own and only the tags and the course decide.
    const own = id ? settings.path(id) : null
    // The path's own settings win over everything. For the surface, the tags come next, ahead of
    // the course; for the width, the course and then the usual width follow.
    return {
      ...entry,
      surface: own?.surface ?? osmSurfaceClass(tags, courseSurface),
      widthM: own?.widthM ?? course.widthM ?? usualWidthM,
    }
  })
}

function mostTaggedSurface(entries: readonly RoadEntry[]): string | undefined {
  const counts = new Map<string, number>()
  for (const { isCartPath, tags } of entries) {
    // Untagged paths do not vote, as they are the ones that the result is meant for.
    if (!isCartPath || !tags?.surface) continue
    const surface = osmSurfaceClass(tags, 'concrete')
    counts.set(surface, (counts.get(surface) ?? 0) + 1)
  }
  // Without any votes this is minus infinity, which no count equals, so the result is undefined
  // and the caller falls back to concrete.
  const most = Math.max(...counts.values())
  // Going through the list in its fixed order settles ties: two votes each for asphalt and gravel
  // give asphalt. If the top count belongs only to a surface outside the list, the result is
  // undefined as well.
  return cartPathSurfaces.find(surface => counts.get(surface) === most)
}

function addRoadLayer(
  build: BuildContext,
  layerName: string,
  surface: string,
  entries: readonly RoadEntry[],
): void {
  const layer = addLayer(build, layerName)
  for (const { points, tags, osmRef, widthM } of entries) {
    // A single point makes no line.
    if (points.length < 2) continue
    // The properties after the two spreads override theirs, so render type, width and cap hold
    // whatever the classification or the fitted curve contains. A resolved cart path width goes
    // before the width found from surface and tags.
    const feature = addFeature(build, layer, number => `${layerName}_${number}`, {
      ...classifySurface(surface, 'line'),
      color: surfacePalette.get(surface) ?? '#3a3a3a',
      ...fitLineCurve(points, build.clipBounds),
      renderType: 'line',
      strokeWidth: widthM ?? roadWidthOf(surface, tags),
      lineCap: 'round',
      ...(tags && { osmTags: tags }),
      ...(osmRef && { osmRef }),
    })
    // The mark refers to the entry's own points, not to the fitted ones, so the feature can be
    // traced back to its source line.
    markTracedRing(feature, points, 'road-centerline')
  }
}

/**
 * Adds no layer at all when there are no sidewalks. Unlike roads, they are drawn through their
 * points as they are, without a fitted curve, and all get the same width.
 */
export function addSidewalksLayer(build: BuildContext, sidewalks: readonly RoadEntry[]): void {
  if (sidewalks.length === 0) return
  const layer = addLayer(build, 'OSM Sidewalk Ways')
  for (const { points, tags } of sidewalks) {
    // The feature's surface is osm_sidewalk, while its colour and width are looked up under
    // sidewalk.
    const feature = addFeature(build, layer, number => `OsmSidewalk_${number}`, {
      surface: 'osm_sidewalk',
      color: surfacePalette.get('sidewalk') ?? '#c9c6bd',
      points,
      curveEnabled: false,
      renderType: 'line',
      strokeWidth: lineSurfaceWidths.get('sidewalk')!,
      lineCap: 'butt',
      ...(tags && { osmTags: tags }),
    })
    markTracedRing(feature, points, 'road-centerline')
  }
}
