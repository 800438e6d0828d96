/*
 * Draws beaches, rock or parking areas into one named layer and hands back the open car parks
 * among them. Areas are sorted by paint order, fitted with a curve and given the look of their
 * surface. Only the parking role can yield car parks; with the other roles the result is an empty
 * list.
 */
import type { OsmTags } from '../../catalogs/osm-element'
import { sortRingsByPaintOrder } from '../../catalogs/surfaces/paint-order'
import { classifySurface } from '../../catalogs/surfaces/surface-classes'
import { surfacePalette } from '../../catalogs/surfaces/surface-palette'
import type { Ring } from '../../geometry/point'
import { markTracedRing } from '../../sources/document/shape-provenance'
import type { LandcoverRing } from '../../sources/map/map-context'
import { addFeature, addLayer, type BuildContext } from '../build-context'
import { fitPolygonCurve } from '../curve-fitting'
import { desertCoverOf } from '../ground/desert-cover'

export interface CarPark {
  /** As it is drawn. */
  points: Ring
  /**
   * The area's own ring, before any curve was fitted to it.
   */
  source: Ring
}

/** Gives the car parks among the areas when they are drawn as parking. */
export function addLandcoverLayer(
  build: BuildContext,
  layerName: string,
  areas: readonly LandcoverRing[],
  role: 'beaches' | 'rock' | 'parking',
): CarPark[] {
  if (areas.length === 0) return []
  const layer = addLayer(build, layerName)
  const carParks: CarPark[] = []
  for (const { surface, points: ring, tags } of sortRingsByPaintOrder(areas)) {
    const color = surfacePalette.get(surface)
    // An area whose surface has no colour in the palette is neither drawn nor reported as a car
    // park.
    if (ring.length < 3 || !color) continue
    const fit = fitPolygonCurve(ring, build.clipBounds, build, role === 'parking')
    const feature = addFeature(build, layer, number => `OsmLand_${number}`, {
      ...classifySurface(surface),
      color,
      ...fit,
      renderType: 'polygon',
      ...(tags && { osmTags: tags }),
      ...desertCoverOf(surface, ring, 'bare', build.settings),
    })
    markTracedRing(feature, ring, 'landcover-area')
    // All three must hold: an asphalt area, say, is drawn but not returned, whatever its tags.
    if (role === 'parking' && surface === 'concrete' && isOpenCarPark(tags)) {
      carParks.push({ points: feature.points, source: ring })
    }
  }
  return carParks
}

/** Garages, roofs and the bays along a street have no ground of their own to be terraced. */
export function isOpenCarPark(tags: OsmTags | undefined): boolean {
  // A missing tag counts as the ordinary case: amenity=parking alone passes, while
  // parking=underground or building=yes fails.
  if (tags?.amenity !== 'parking') return false
  return (tags.parking ?? 'surface') === 'surface' && (tags.building ?? 'no') === 'no'
}
