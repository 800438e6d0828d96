/** Which water is selected, and what the draft says of its edges and widths. */

import { isPlainObject } from '../../../course/catalogs/json-value'
import type { LayerChange } from '../../../course/draft/changes/draft-change'
import {
  applyWaterStretchEdits,
  waterStretchEditsById,
} from '../../../course/draft/shapes/water-edits'
import type { Point } from '../../../course/geometry/point'
import type { LayoutDocument, LayoutFeature } from '../../../course/layout/layout-document'
import type {
  PreparedSources,
  SourceUnit,
  WaterEdgeType,
  WaterRecord,
} from '../../../course/sources/document/prepared-sources'
import { nearestPlace } from '../../../course/sources/map/water-edges'
import type { WaterGeometry } from '../../../course/sources/map/water-tags'

export type WaterLine = {
  feature: LayoutFeature
  unit: SourceUnit & { value: Record<string, unknown> }
  points: readonly Point[]
}

export type WaterBody = {
  feature: LayoutFeature
  water?: WaterRecord
  shape: WaterGeometry
  line?: WaterLine
}

export const waterSurfaces = new Set(['lake', 'ocean', 'river'])

/** With the shore as the draft's changes leave it, also where the outline was reshaped since. */
export function selectedWater(
  { features, sources: origins }: LayoutDocument,
  sources: PreparedSources,
  selected: readonly string[],
  changes: readonly LayerChange[] = [],
): WaterBody | undefined {
  const { pointLists, units } = applyWaterStretchEdits(sources, waterStretchEditsById(changes))
  for (const id of selected) {
    const feature = features.find(one => one.id === id)
    const origin = origins.get(id)
    const list = pointLists.find(one => one.id === origin?.pointsId)
    if (!feature || !origin || !list || !waterSurfaces.has(feature.surface)) continue
    const { water, points } = list
    const isLine = feature.surface === 'river' && feature.renderType === 'line'
    if (!isLine) return { feature, water, shape: 'area' }
    if (!origin.editable && !origin.piece) continue
    const unit = units.find(
      one => one.slot === 'osmCtx.waterwayLines' && origin.unitIds.includes(one.id),
    )
    const hasWidths = unit && isPlainObject(unit.value) && points.length > 0
    const line = hasWidths ? { feature, unit: unit as WaterLine['unit'], points } : undefined
    return { feature, water, shape: 'line', line }
  }
  return undefined
}

const squaredDistance = ([ax, ay]: Point, [bx, by]: Point) => (ax - bx) ** 2 + (ay - by) ** 2

export function nearestIndex(points: readonly Point[], to: Point): number {
  const distances = points.map(point => squaredDistance(point, to))
  return distances.indexOf(Math.min(...distances))
}

/** What meets the water on one side of a node. */
export function edgeAtNode(
  water: WaterRecord,
  node: Point,
  side: 0 | 1,
): WaterEdgeType | undefined {
  return nearestPlace(water.stretches ?? [], node)?.banks[side]?.edge ?? water.edgeType
}

/** One for each node; null where the line's mapped or measured width holds. */
export function nodeWidths({ unit, points }: WaterLine): (number | null)[] {
  const { widthsM } = unit.value
  const isValid =
    Array.isArray(widthsM) &&
    widthsM.length === points.length &&
    widthsM.every(width => width === null || typeof width === 'number')
  return isValid ? widthsM : points.map(() => null)
}

/** The first of those that are equally common. */
export function mostCommonValue<Value>(values: readonly Value[]): Value | undefined {
  const counts = new Map<Value, number>()
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1)
  const most = Math.max(...counts.values())
  return [...counts].find(([, count]) => count === most)?.[0]
}
