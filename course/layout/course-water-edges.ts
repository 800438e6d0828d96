import { pointInAnyRing, ringCentroid } from '../geometry/canvas-geometry'
import type { Ring } from '../geometry/point'
import type { WaterRecord } from '../sources/document/prepared-sources'
import { isInnerBoundary, ringWaterOf } from '../sources/document/shape-provenance'
import { type WaterEdgeRun, waterEdgeRuns } from '../sources/map/water-edges'
import type { LayoutFeature } from './layout-document'
import { riverOutline, riverWaterOf } from './lines/river-outline'
import type { PreparedCourse } from './prepared-layout-options'

/**
 * The shores of a course's waters and islands, and of the rivers that are drawn as lines. A
 * feature that came from the layout worker no longer knows what it was drawn from: its caller
 * looks the river's water up by the feature's source.
 */
export function courseWaterEdges(
  { osmCtx, osmGolf }: Pick<PreparedCourse, 'osmCtx' | 'osmGolf'>,
  features: readonly LayoutFeature[],
  waterOf: (river: LayoutFeature) => WaterRecord | undefined = riverWaterOf,
): WaterEdgeRun[] {
  const rivers = new Map<Ring, WaterRecord>()
  for (const feature of features) {
    const water = waterOf(feature)
    const outline = water && riverOutline(feature)
    if (outline) rivers.set(outline, water)
  }
  const boundary = (osmGolf?.courseBoundary ?? []).filter(ring => !isInnerBoundary(ring))
  return waterEdgeRuns(
    [...(osmCtx?.waterRings ?? []), ...rivers.keys()],
    osmCtx?.waterIslandRings ?? [],
    ring => rivers.get(ring) ?? ringWaterOf(ring),
    ring => boundary.length === 0 || pointInAnyRing(ringCentroid(ring), boundary),
  )
}
