import type { DraftChange, LayoutMove } from '../../draft/changes/draft-change'
import type { LayoutPair } from '../../draft/content/game-edits-taken'
import { addedElementIndex } from '../live-layout'

/**
 * Lays the game's moves of tees, aim points and pins into the draft's layout changes, one change for
 * each element. `pairs` tells for each move what it replaced.
 */
export function mergeLayoutMoves(
  layout: readonly DraftChange[],
  moves: readonly LayoutMove[],
): { layout: DraftChange[]; pairs: Map<LayoutMove, LayoutPair> } {
  const merged = [...layout]
  const pairs = new Map<LayoutMove, LayoutPair>()
  for (const move of moves) {
    const added = addedElementIndex(move.key)
    if (added !== null) {
      const before = merged[added]
      if (before?.op !== 'layoutAdd') continue
      const after = { ...before, at: move.to }
      merged[added] = after
      pairs.set(move, { before, after })
      continue
    }
    const index = merged.findIndex(change => change.op === 'layoutMove' && change.key === move.key)
    const before = merged[index] as LayoutMove | undefined
    const from = before?.from ?? move.from
    const retag = move.retag ?? before?.retag
    const after = before ? { ...move, ...(from && { from }), ...(retag && { retag }) } : move
    if (before) merged[index] = after
    else merged.push(after)
    pairs.set(move, { before: before ?? null, after })
  }
  return { layout: merged, pairs }
}
