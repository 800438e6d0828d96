/** The outlines of penalty areas: mapped ones, those of water, and those found in a background. */

import { surfacePalette } from '../../catalogs/surfaces/surface-palette'
import { pointInAnyRing, ringCentroid } from '../../geometry/canvas-geometry'
import type { Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { simplifyRing } from '../../geometry/simplify-line'
import type { WaterRecord } from '../../sources/document/prepared-sources'
import {
  copyRingProvenance,
  markTracedRing,
  ringWaterOf,
  tracedRecordOf,
} from '../../sources/document/shape-provenance'
import type { TracedHazard } from '../../sources/map/map-context'
import { addFeature, addLayer, type BuildContext } from '../build-context'
import { type CurveFit, fitPolygonCurve } from '../curve-fitting'
import type { LayoutFeature, LayoutLayer } from '../layout-document'
import { riverOutline, riverWaterOf } from '../lines/river-outline'
import { clippedRing } from './clipped-ring'

/**
 * Spread first into each penalty feature here, so all of them share one look.
 */
const hazardLook = {
  surface: 'hazard',
  color: surfacePalette.get('hazard') ?? '#ff4444',
  renderType: 'polygon',
} as const

const riverMarginM = 0.5
const riverTolerance = 0.02

/**
 * Draws each mapped hazard followed by its holes. A hole is a feature of its own, flagged as a
 * cutout and bearing the type and key of its hazard.
 */
export function addHazardsLayer(build: BuildContext, hazards: readonly TracedHazard[]): void {
  if (hazards.length === 0) return
  const layer = addLayer(build, 'OSM Hazards')
  for (const { ring: outline, holes = [], hazardType, key } of hazards) {
    const addRing = (given: Ring, isCutout: boolean) => {
      // Outline and holes are clipped one by one, and a ring of which nothing remains is skipped.
      const ring = clippedRing(given, build.clipBounds)
      if (!ring) return
      const feature = addFeature(build, layer, number => `OsmHazard_${number}`, {
        ...hazardLook,
        ...fitPolygonCurve(ring, build.clipBounds, build),
        hazardType,
        ...(key && { hazardKey: key }),
        ...(isCutout && { hazardCutout: true }),
      })
      markTracedRing(feature, ring, isCutout ? 'golf-hazard-cutout' : 'golf-hazard-outline')
    }
    addRing(outline, false)
    for (const hole of holes) addRing(hole, true)
  }
}

/**
 * Rivers are looked up among the features already in the build, so they must have been drawn
 * before this runs. Other water comes as rings, and only those that carry a water record get a
 * penalty area; the rest are left to addAutoHazardsLayer.
 */
export function addWaterPenaltyLayer(
  build: BuildContext,
  { waterRings, waterIslands }: { waterRings: readonly Ring[]; waterIslands: readonly Ring[] },
): void {
  const rivers = build.features.flatMap(feature => {
    const water = feature.surface === 'river' && riverWaterOf(feature)
    return water ? [{ feature, water }] : []
  })
  const areas = withWater(waterRings)
  if (rivers.length === 0 && areas.length === 0) return
  const layer = addLayer(build, 'Water Penalty Areas')

  for (const { feature, water } of rivers) {
    const outline = riverOutline(feature, riverMarginM)
    if (!outline || outline.length < 3) continue
    // Thins the outline with a very small tolerance, since it is drawn with straight edges and its
    // shape rests on its points alone.
    const points = simplifyRing(outline, riverTolerance)
    const source = tracedRecordOf(feature)?.source
    // The outline is computed, so it has no provenance of its own. It takes that of the river's
    // source ring before addPenaltyArea marks the feature with it.
    if (Array.isArray(source)) copyRingProvenance(points, source)
    addPenaltyArea(build, layer, points, { points, curveEnabled: false }, water)
  }

  const islands = withWater(waterIslands)
  for (const { ring, water } of areas) {
    addPenaltyArea(build, layer, ring, fitPolygonCurve(ring, build.clipBounds, build), water)
    for (const { ring: island, water: around } of islands) {
      // An island is cut out of an area only if both belong to the same water and its centroid
      // lies in this ring. The key alone would not do: when one water has two rings, an island in
      // the first would be cut out of the second as well.
      if (around.key !== water.key || !pointInRing(ringCentroid(island), ring)) continue
      const fit = fitPolygonCurve(island, build.clipBounds, build)
      addPenaltyArea(build, layer, island, fit, water, true)
    }
  }
}

/**
 * Pairs each ring with its water record; rings with fewer than three points or without a record
 * drop out.
 */
function withWater(rings: readonly Ring[]): { ring: Ring; water: WaterRecord }[] {
  return rings.flatMap(ring => {
    const water = ring.length >= 3 && ringWaterOf(ring)
    return water ? [{ ring, water }] : []
  })
}

/**
 * Serves rivers, other water and islands alike. The source ring is what the feature is traced to,
 * while the fit is what gets drawn.
 */
function addPenaltyArea(
  build: BuildContext,
  layer: LayoutLayer,
  source: Ring,
  fit: CurveFit,
  { hazardType, key }: WaterRecord,
  isCutout = false,
): LayoutFeature {
  const feature = addFeature(build, layer, number => `WaterHazard_${number}`, {
    ...hazardLook,
    ...fit,
    hazardType,
    ...(key && { hazardKey: key }),
    ...(isCutout && { hazardCutout: true }),
  })
  return markTracedRing(feature, source, isCutout ? 'water-hazard-cutout' : 'water-hazard-outline')
}

/** Water in the background that has no penalty area of its own. */
export function addAutoHazardsLayer(
  build: BuildContext,
  waterRings: readonly Ring[],
  backgroundRings: readonly Ring[],
): void {
  if (backgroundRings.length === 0) return
  // Rings with a water record are passed over because addWaterPenaltyLayer handles them. For the
  // others the centroid decides, so a pond that only partly overlaps a background ring counts when
  // its middle is inside.
  const inside = waterRings.filter(
    ring =>
      ring.length >= 3 && !ringWaterOf(ring) && pointInAnyRing(ringCentroid(ring), backgroundRings),
  )
  if (inside.length === 0) return
  const layer = addLayer(build, 'Auto Hazards')
  for (const ring of inside) {
    // No hazard type or key is set, as these rings have no record to take them from.
    const feature = addFeature(build, layer, number => `AutoHazard_${number}`, {
      ...hazardLook,
      ...fitPolygonCurve(ring, build.clipBounds, build),
    })
    markTracedRing(feature, ring, 'auto-water-hazard')
  }
}
