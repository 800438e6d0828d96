/** The golf of a course as OpenStreetMap has it. */

import { golfTagColour, golfTagSurface } from '../../course/catalogs/surfaces/shape-colours'
import { surfacePalette } from '../../course/catalogs/surfaces/surface-palette'
import { geometryBounds } from '../../course/geometry/geometry-bounds'
import type { Point } from '../../course/geometry/point'
import { sortByPaintOrder, surfacePaintClass } from '../../course/layout/areas/paint-classes'
import type { LayoutFeature } from '../../course/layout/layout-document'
import type { CourseGeometry } from '../../server/types/directory'
import type { MappedShape, PenaltyArea } from '../../server/types/directory-course'
import type { LatLon, Ring } from '../../server/types/place'

export type MapFeature = CourseGeometry['features'][number]

/**
 * The geometries that become shapes. Features are cast to this without a check, so the comparisons
 * of `type` below must still turn away others, such as a Point.
 */
type Geometry =
  | { type: 'LineString'; coordinates: Ring }
  | { type: 'Polygon'; coordinates: Ring[] }
  | { type: 'MultiPolygon'; coordinates: Ring[][] }

/** Holes are left out: they are drawn as routes. */
export function mappedGolfShapes(features: readonly MapFeature[]): MappedShape[] {
  const shapes = features.flatMap(({ geometry, properties }): MappedShape[] => {
    // A feature may have no properties at all; it then fails the test on `kind` and is skipped.
    const { kind, golf } = properties ?? {}
    if (kind !== 'feature' || typeof golf !== 'string' || !golf || golf === 'hole') return []
    const { type, coordinates } = geometry as Geometry
    // A line becomes one open ring, so that shapes of either sort can be walked through `rings`.
    if (type === 'LineString') return [{ golf, rings: [coordinates], closed: false }]
    if (type === 'Polygon') return [{ golf, rings: coordinates, closed: true }]
    if (type !== 'MultiPolygon') return []
    // Each polygon becomes a shape of its own: [[ring], [ring]] gives two shapes with one ring
    // each, not one shape with two.
    return coordinates.map(rings => ({ golf, rings, closed: true }))
  })
  // Paint classes go by surface, so the map's tag is translated first; a tag without an entry is
  // looked up as it is. What is painted later covers what came before, which makes this order
  // matter to the map.
  return sortByPaintOrder(shapes, ({ golf }) => surfacePaintClass(golfTagSurface.get(golf) ?? golf))
}

/**
 * Pools the rings of all shapes, open lines too, into one polygon. That is good for measuring a
 * box but not for drawing. No shapes give null.
 */
export const shapesBounds = (shapes: readonly MappedShape[]) =>
  geometryBounds({ type: 'Polygon', coordinates: shapes.flatMap(shape => shape.rings) })

/**
 * Surfaces that `golfSurfaceFeatures` keeps. They are spelled as layout features name them, which
 * differs from the map's tags: `sand` here, `water_hazard` only in the set further down.
 */
const golfSurfaces = new Set(
  'green fringe tee fairway semi_rough sand lake river ocean path hazard'.split(' '),
)

/**
 * Null stays null, so a caller can tell a course without features from one whose features include
 * no golf.
 */
export const golfSurfaceFeatures = (features: readonly LayoutFeature[] | null) =>
  features?.filter(({ surface }) => golfSurfaces.has(surface)) ?? null

/** What the rules call penalty areas, as both the map and the course name them. */
export const penaltySurfaces = new Set([
  'hazard',
  'water_hazard',
  'lateral_water_hazard',
  'penalty_area',
])

type ToScene = (at: LatLon) => Point
const scenePoints = (ring: Ring, toScene: ToScene) =>
  ring.map(([lon, lat]) => toScene({ lon, lat }))

/**
 * Ids are made of the shape's place in the list and the ring's place in the shape: a first shape
 * with two rings gives `osm-0-0` and `osm-0-1`. They are unique within one call but shift when the
 * list is filtered or sorted differently.
 */
export const mappedFeatures = (shapes: readonly MappedShape[], toScene: ToScene, px: number) =>
  shapes.flatMap(({ golf, rings, closed }, shape) =>
    rings.map(
      (ring, index): LayoutFeature => ({
        id: `osm-${shape}-${index}`,
        name: golf,
        surface: golf,
        color: golfTagColour(golf),
        layerId: 'osm',
        visible: true,
        points: scenePoints(ring, toScene),
        renderType: closed ? 'polygon' : 'line',
        strokeWidth: 1.2 * px,
        curveEnabled: false,
        curveTension: 0,
        curveSegments: 0,
      }),
    ),
  )

/**
 * The outer ring must come first: index 0 is the area itself, and later ones are marked as
 * cutouts. Spreading `false` adds no property, so the outer ring has no `hazardCutout` at all. An
 * area with an empty name goes by its key.
 */
export const penaltyAreaFeatures = (areas: readonly PenaltyArea[], toScene: ToScene, px: number) =>
  areas.flatMap(({ key, name, hazardType, polygons }) =>
    polygons.flatMap(({ outer, holes }, polygon) =>
      [outer, ...holes].map(
        (ring, index): LayoutFeature => ({
          id: `penalty-${key}-${polygon}-${index}`,
          name: name || key,
          surface: 'hazard',
          color: surfacePalette.get('hazard') ?? '#ff4444',
          hazardType,
          ...(index > 0 && { hazardCutout: true }),
          layerId: 'penalty',
          visible: true,
          points: scenePoints(ring, toScene),
          renderType: 'polygon',
          strokeWidth: 2 * px,
          curveEnabled: false,
          curveTension: 0,
          curveSegments: 0,
        }),
      ),
    ),
  )
