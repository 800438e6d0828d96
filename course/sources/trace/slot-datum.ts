/** Finds the points in the entries of the prepared sources' slots, and their datum. */

import { isPlace, isPlainObject } from '../../catalogs/json-value'
import type { OsmTags } from '../../catalogs/osm-element'
import type { SourceSlot } from '../../catalogs/surfaces/source-slots'
import type { Point } from '../../geometry/point'
import type { CurveRecord, WaterRecord } from '../document/prepared-sources'
import { slotSurfaceKind } from '../golf/golf-surface-kinds'
import { isPlacedObjectTags } from '../map/placed-objects'
import type { CanvasDatum } from './canvas-datum'

type RowTable = { table: string; geometry: 'ring' | 'line' | 'hole' | 'point' }

/** The server tables that the map's own entries go back to when they are edited. */
export const rowTables: ReadonlyMap<string, RowTable> = new Map<SourceSlot, RowTable>([
  ['osmCtx.houseRings', { table: 'buildings', geometry: 'ring' }],
  ['osmCtx.roadLines', { table: 'roads', geometry: 'line' }],
  ['osmCtx.waterRings', { table: 'water', geometry: 'ring' }],
  ['osmCtx.oceanRings', { table: 'water', geometry: 'ring' }],
  ['osmCtx.waterIslandRings', { table: 'water', geometry: 'hole' }],
  ['osmCtx.waterwayLines', { table: 'water', geometry: 'line' }],
  ['osmCtx.infrastructureLines', { table: 'infrastructure', geometry: 'line' }],
  ['osmCtx.bridgeAreas', { table: 'infrastructure', geometry: 'ring' }],
  ['osmCtx.landmarks', { table: 'landmarks', geometry: 'point' }],
  ['osmCtx.bridges', { table: 'roads', geometry: 'line' }],
])

export const landcoverSlot = 'osmCtx.landcoverRings'
export const parkingSlot = 'parkingTiers'
export const landmarksSlot = 'osmCtx.landmarks'
const pinsSlot = 'osmGolf.pins'
export const forestSlots: ReadonlySet<string> = new Set<SourceSlot>([
  'osmCtx.osmForestRings',
  'osmForestRingsWithDensity',
])
export const treePointSlots: ReadonlySet<string> = new Set<SourceSlot>([
  'osmCtx.osmTreePoints',
  'canopyTreePoints',
])

/** The point of an entry that stands at one place. */
export function slotPointOf(slot: string, value: unknown): Point | null {
  const point = slot === pinsSlot ? value : isPlainObject(value) ? value.point : null
  return isPlace(point) ? point : null
}

export function withSlotPoint(slot: string, value: unknown, map: (point: Point) => Point): unknown {
  const point = slotPointOf(slot, value)
  if (!point) return value
  return slot === pinsSlot ? map(point) : { ...(value as object), point: map(point) }
}

/** Landmarks are the map's, except the objects that players placed. */
export function landmarkDatum(value: unknown): CanvasDatum {
  const tags = isPlainObject(value) ? value.tags : null
  return isPlainObject(tags) && isPlacedObjectTags(tags as OsmTags) ? 'ground' : 'source'
}

export function pointSlotDatum(slot: string, value: unknown): CanvasDatum | null {
  if (!slotPointOf(slot, value)) return null
  if (slot === landmarksSlot) return landmarkDatum(value)
  if (slot === pinsSlot) return 'ground'
  return treePointSlots.has(slot) ? 'source' : null
}

/** The datum of the point lists that an entry of the slot owns. */
export function slotListDatum(slot: string, value: unknown): CanvasDatum | null {
  if (slot === parkingSlot) return 'ground'
  if (slot === landcoverSlot || forestSlots.has(slot)) return 'source'
  if (slotSurfaceKind(slot, value)) return Array.isArray(value) ? null : 'ground'
  const row = rowTables.get(slot)
  return row && row.geometry !== 'point' ? 'source' : null
}

export function projectCurve(
  curve: CurveRecord | null | undefined,
  map: (point: Point) => Point,
): CurveRecord | undefined {
  if (!curve?.bezierControls) return curve ?? undefined
  return { ...curve, bezierControls: curve.bezierControls.map(controls => controls.map(map)) }
}

export function withCurve<Entry extends object>(
  entry: Entry,
  curve: CurveRecord | null | undefined,
): Entry & { curve?: CurveRecord } {
  return curve ? { ...entry, curve } : entry
}

type Outline = { points: Point[]; curve?: CurveRecord | null; water?: WaterRecord }

export function projectPoints<Entry extends Outline>(
  { curve, ...entry }: Entry,
  map: (point: Point) => Point,
) {
  const { points, water } = entry
  const projected = {
    ...entry,
    points: points.map(map),
    // The shore finds its nodes by their coordinates.
    ...(water?.stretches && {
      water: { ...water, stretches: water.stretches.map(one => ({ ...one, at: map(one.at) })) },
    }),
  }
  return withCurve(projected, projectCurve(curve, map))
}
