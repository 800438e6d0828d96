/** Whether later edits of the map need what an earlier gesture has added. */
import { isSourceEdit } from './change-keys'
import type { MapBatchChange } from './draft-change'
import type { MapBatch } from './map-history'

function namesGiven(change: MapBatchChange): readonly string[] {
  if (isSourceEdit(change)) {
    return change.op === 'add' ? [change.unitId, ...change.pointLists.map(({ id }) => id)] : []
  }
  if (change.op !== 'tree' && change.op !== 'rock') return []
  return 'ref' in change.edit && change.edit.ref ? [change.edit.ref] : []
}

export function areBuiltOn(batch: MapBatch, later: readonly MapBatchChange[]): boolean {
  const names = batch.flatMap(namesGiven)
  if (names.length === 0) return false
  const text = JSON.stringify(later, (key, value) =>
    // Only the place in a list, which may be any.
    key === 'after' ? undefined : value,
  )
  // The trees of one filling have its name, and a number.
  return names.some(name => text.includes(`"${name}"`) || text.includes(`"${name}:`))
}
