/** The map edits of a draft: one batch for each gesture, with the place that undo has reached. */
import { memoizePerRecord } from '../../basics/memoize-per-record'
import { compactSourceEdits } from '../../sources/document/compact-source-edits'
import { layerOpsOnly, mapOpsOnly } from './change-keys'
import type { GroundBlockChange, HoleOrder, MapBatchChange } from './draft-change'

export type MapBatch = readonly MapBatchChange[]

/** The first `cursor` batches are in force; the rest can be redone. */
export type MapHistory = { batches: readonly MapBatch[]; cursor: number }

export const emptyMapHistory: MapHistory = { batches: [], cursor: 0 }

export const batchesInForce = ({ batches, cursor }: MapHistory): readonly MapBatch[] =>
  cursor === batches.length ? batches : batches.slice(0, cursor)

export const mapHistoryOf = (batches: readonly MapBatch[]): MapHistory => {
  const filled = batches.filter(batch => batch.length > 0)
  return { batches: filled, cursor: filled.length }
}

export const pushMapBatch = (map: MapHistory, batch: MapBatch): MapHistory =>
  batch.length === 0 ? map : mapHistoryOf([...batchesInForce(map), batch])

/** Leaves out every change in force that the test finds; what could be redone goes with them. */
export function withoutMapChanges(
  map: MapHistory,
  isGone: (change: MapBatchChange) => boolean,
): MapHistory {
  const active = batchesInForce(map)
  if (!active.some(batch => batch.some(isGone))) return map
  return mapHistoryOf(
    active.map(batch => (batch.some(isGone) ? batch.filter(change => !isGone(change)) : batch)),
  )
}

const isHoleOrder = (change: MapBatchChange): change is HoleOrder => change.op === 'holeOrder'

/** The last order given to the holes; null when none is, or it is the usual one. */
export function holeOrderInForce(map: MapHistory): readonly number[] | null {
  for (let index = map.cursor - 1; index >= 0; index--) {
    const order = map.batches[index]!.findLast(isHoleOrder)?.order
    if (order) return order.some((number, at) => number < order[at - 1]!) ? order : null
  }
  return null
}

/** Undo goes back this far at least, unless the draft is very large. */
const keptBatches = 800
const mostBatches = 900
/** Characters of JSON. */
const keptLength = 4 * 1024 * 1024
const mostLength = 8 * 1024 * 1024

export const batchJsonLength = memoizePerRecord(
  (batch: readonly object[]) => JSON.stringify(batch).length,
)

/** Squashes the oldest gestures into one once there are very many, so that the draft stays small. */
export function compactMapHistory(history: MapHistory): MapHistory {
  const { batches, cursor } = history
  if (cursor < 3) return history
  const lengthFrom = (first: number) =>
    batches.slice(first, cursor).reduce((sum, batch) => sum + batchJsonLength(batch), 0)
  if (cursor <= mostBatches && lengthFrom(1) <= mostLength) return history

  let first = Math.max(2, cursor - keptBatches)
  let length = lengthFrom(first)
  while (length > keptLength && first < cursor - 1) length -= batchJsonLength(batches[first++]!)

  const squashed = batches.slice(0, first).flat()
  const head: MapBatch = [
    ...compactSourceEdits(mapOpsOnly(squashed)),
    ...layerOpsWithLastHoleOrder(squashed),
  ]
  return head.length > 0
    ? { batches: [head, ...batches.slice(first)], cursor: cursor - first + 1 }
    : { batches: batches.slice(first), cursor: cursor - first }
}

export function layerOpsWithLastHoleOrder(changes: MapBatch): MapBatchChange[] {
  const order = changes.findLast(isHoleOrder)
  return [...layerOpsOnly(changes), ...(order ? [order] : [])]
}

/** Heights are stored in steps of a millimetre. */
const sameHeightCm = 0.1001

const blockKey = ({ row, col }: GroundBlockChange) => `${row}:${col}`

function saysNothing({ deltasCm, from }: GroundBlockChange): boolean {
  if (deltasCm.length === 0 || !from || from.length === 0) {
    return deltasCm.length === 0 && (from?.length ?? 0) === 0
  }
  return deltasCm.every((delta, index) => Math.abs(delta - (from[index] ?? 0)) <= sameHeightCm)
}

/** Ground reshaped again replaces what the draft held for the same blocks. */
export function applyGroundBlockEdits(
  map: MapHistory,
  edits: readonly GroundBlockChange[],
): MapHistory {
  if (edits.length === 0) return map
  const latest = new Map(edits.map(edit => [blockKey(edit), edit]))
  const others = withoutMapChanges(
    map,
    change => change.op === 'groundBlock' && latest.has(blockKey(change)),
  )
  return pushMapBatch(
    mapHistoryOf(batchesInForce(others)),
    [...latest.values()].filter(edit => !saysNothing(edit)),
  )
}
