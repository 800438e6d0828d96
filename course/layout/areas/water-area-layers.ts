import { surfacePalette } from '../../catalogs/surfaces/surface-palette'
import type { Ring } from '../../geometry/point'
import { markTracedRing, ringWaterKindOf } from '../../sources/document/shape-provenance'
import { addFeature, addLayer, type BuildContext } from '../build-context'
import { fitPolygonCurve } from '../curve-fitting'
import type { LayoutLayer } from '../layout-document'
import { clippedRings } from './clipped-ring'
import { dropDuplicateRings } from './ring-key'

const waterAreas = {
  ocean: { prefix: 'OsmOcean', fallbackColor: '#0000c0' },
  river: { prefix: 'OsmRiverArea', fallbackColor: '#00ccff' },
  lake: { prefix: 'OsmLake', fallbackColor: '#2967d5' },
} as const

export function addWaterAreas(
  build: BuildContext,
  layer: LayoutLayer,
  waterRings: readonly Ring[],
  oceanRings: readonly Ring[],
): void {
  const oceans = new Set(oceanRings)
  for (const ring of waterRings) {
    if (ring.length < 3) continue
    const isRiver = ringWaterKindOf(ring) === 'river'
    const surface = oceans.has(ring) ? 'ocean' : isRiver ? 'river' : 'lake'
    const { prefix, fallbackColor } = waterAreas[surface]
    const feature = addFeature(build, layer, number => `${prefix}_${number}`, {
      surface,
      color: surfacePalette.get(surface) ?? fallbackColor,
      renderType: 'polygon',
      ...fitPolygonCurve(ring, build.clipBounds, build),
    })
    markTracedRing(feature, ring, 'water-area')
  }
}

export function addWaterIslandsLayer(build: BuildContext, islandRings: readonly Ring[]): void {
  if (islandRings.length === 0) return
  const layer = addLayer(build, 'OSM Water Islands')
  const { clipBounds } = build
  for (const ring of clippedRings(
    dropDuplicateRings(islandRings, clipBounds ?? undefined),
    clipBounds,
  )) {
    const feature = addFeature(build, layer, number => `OsmWaterIsland_${number}`, {
      surface: 'rough',
      color: surfacePalette.get('rough') ?? '#888888',
      renderType: 'polygon',
      ...fitPolygonCurve(ring, clipBounds, build),
    })
    markTracedRing(feature, ring, 'water-island')
  }
}
