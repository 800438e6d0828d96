/*
 * Lays the draft's ground changes over the stored blocks, cell by cell: the changes are first
 * reduced to one for each cell, then each of those replaces, adds or removes a block.
 */
import type { DraftChange, GroundBlockChange } from '../draft/changes/draft-change'
import { type GridBlock, groundBlockKey } from './ground-grid'

/** The stored ground with the draft's changes over it; the last change of a cell counts. */
export function groundBlocksInForce(
  stored: readonly GridBlock[],
  changes: readonly DraftChange[],
): GridBlock[] {
  const blocks = new Map<string, GridBlock>()
  for (const block of stored) {
    if (block.deltasCm.length > 0) blocks.set(groundBlockKey(block), block)
  }
  for (const [key, change] of lastGroundChanges(changes)) {
    // A change without deltas clears its cell, so the stored block must go too.
    if (change.deltasCm.length > 0) blocks.set(key, change)
    else blocks.delete(key)
  }
  return [...blocks.values()]
}

export function lastGroundChanges(changes: readonly DraftChange[]) {
  const last = new Map<string, GroundBlockChange>()
  for (const change of changes) {
    if (change.op === 'groundBlock') last.set(groundBlockKey(change), change)
  }
  return last
}
