/**
 * Map edits hold places on the canvas. When the map's shapes are lined up anew, the edited ones
 * have to go along with all others.
 */
import type { Point } from '../../geometry/point'
import type { PreparedSources } from '../../sources/document/prepared-sources'
import { projectPoints, withSlotPoint } from '../../sources/trace/slot-datum'
import type { MapBatchChange, Offset } from '../changes/draft-change'
import type { MapHistory } from '../changes/map-history'
import { pointListRows, pointUnitRows } from './row-edits'

/** By metres east and north. What lies on the ground stays, and so does what the draft adds. */
export function shiftMapEdits(
  map: MapHistory,
  sources: PreparedSources,
  { x: east, y: north }: Offset,
): MapHistory {
  if ((east === 0 && north === 0) || map.batches.length === 0) return map
  const lists = pointListRows(sources)
  const units = pointUnitRows(sources)
  const shift = ([x, y]: Point): Point => [x + east, y - north]
  const shifted = (change: MapBatchChange): MapBatchChange => {
    if (change.op === 'waterStretch') return { ...change, at: shift(change.at) }
    if (change.op === 'points' && lists.get(change.pointsId)?.datum === 'source') {
      return projectPoints(change, shift)
    }
    const place = change.op === 'unit' ? units.get(change.unitId) : undefined
    if (change.op !== 'unit' || place?.datum !== 'source') return change
    return { ...change, value: withSlotPoint(place.slot, change.value, shift) }
  }
  return { ...map, batches: map.batches.map(batch => batch.map(shifted)) }
}
