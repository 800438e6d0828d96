/*
 * Draws building outlines as straight-edged polygons in a single layer. Records with fewer than
 * three points are left out; each of the others becomes one feature, with its type both in the
 * feature's name and in a property. Optional details are copied only when the record has them, so
 * the feature carries no empty keys. The feature is last marked with the outline it came from.
 */
import { surfacePalette } from '../../catalogs/surfaces/surface-palette'
import { openRing } from '../../geometry/canvas-geometry'
import { markTracedRing } from '../../sources/document/shape-provenance'
import type { HouseRecord } from '../../sources/map/map-context'
import { addFeature, addLayer, type BuildContext } from '../build-context'

export type HouseEntry = Omit<HouseRecord, 'source'>

/**
 * Landmarks take this colour too, since they are drawn with the same surface.
 */
export const houseColor = surfacePalette.get('houses') ?? '#8b5a2b'

export function addHousesLayer(
  build: BuildContext,
  { buildings }: { buildings: readonly HouseEntry[] },
): void {
  // Filtered before the layer is added, so that a list without a usable outline leaves no empty
  // layer.
  const drawn = buildings.filter(({ points }) => points.length >= 3)
  if (drawn.length === 0) return
  const layer = addLayer(build, 'OSM Houses')
  for (const house of drawn) {
    const { points, type, tags, osmRef, mesh, scheme, spacingCm, roofFaces, building } = house
    const feature = addFeature(build, layer, number => `House_${number}:${type}`, {
      surface: 'houses',
      color: houseColor,
      // Mapped outlines end on their first corner, drawn ones don't.
      points: openRing(points),
      curveEnabled: false,
      renderType: 'polygon',
      houseType: type,
      ...(mesh && { houseMesh: mesh }),
      ...(scheme && { houseScheme: scheme }),
      ...(typeof spacingCm === 'number' && { houseSpacingCm: spacingCm }),
      ...(tags && { osmTags: tags }),
      ...(osmRef && { osmRef }),
      ...(roofFaces?.length && { roofFaces }),
      ...(building && { buildingRow: building }),
    })
    // The mark refers to the outline as given, not to the opened copy that is drawn.
    markTracedRing(feature, points, 'building-footprint')
  }
}
