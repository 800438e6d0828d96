/**
 * Notes in a gesture's edits of the map what they were made from. Others may change the same shapes before the draft
 * is submitted, and nothing else tells then what of it this player has done.
 */
import { byId } from '../../basics/by-id'
import type { PreparedSources } from '../../sources/document/prepared-sources'
import { pointListRefsOf } from '../../sources/document/source-refs'
import type { MapBatchChange } from '../changes/draft-change'
import type { MapHistory } from '../changes/map-history'

export function withMadeFrom(
  map: MapHistory,
  before: MapHistory,
  { units }: PreparedSources,
): MapHistory {
  const known = new Set(before.batches)
  if (map.batches.every(batch => known.has(batch))) return map
  const stored = byId(units)
  const drawn = new Map(
    before.batches
      .flat()
      .flatMap(edit => (edit.op === 'add' ? [[edit.unitId, edit.insteadOf] as const] : [])),
  )
  /** What the draft has drawn stands for that whose place it took. */
  const onCourse = (id: string) =>
    drawn.get(id) ?? (pointListRefsOf(stored.get(id)?.value).length > 0 ? [id] : [])
  const batches = map.batches.map(batch => {
    if (known.has(batch)) return batch
    const replaced = batch.flatMap(edit => (edit.op === 'remove' ? onCourse(edit.unitId) : []))
    return batch.map((edit): MapBatchChange => {
      if ('from' in edit || 'insteadOf' in edit) return edit
      const unit = edit.op === 'unit' && stored.get(edit.unitId)
      if (unit) return { ...edit, from: unit.value } as MapBatchChange
      const isInPlace = edit.op === 'add' && edit.pointLists.length > 0 && replaced.length > 0
      return isInPlace ? { ...edit, insteadOf: replaced } : edit
    })
  })
  return { ...map, batches }
}
