import {
  type GameEditedDraft,
  type GameEditsTakenRecord,
  takeBackGameEdit,
  takeBackMessages,
} from '../../draft/content/game-edits-taken'
import type { DroppedEdit } from './convert-game-edits'
import type { GameEdit } from './game-edit'

export type TakenBackEdits = {
  dropped: DroppedEdit[]
  /** The log with what was handled marked as undone. */
  log: Map<number, GameEditsTakenRecord>
  draft: GameEditedDraft
  layoutChanged: boolean
  looksChanged: Set<string>
}

/** What the game's own undo takes out of the draft, and why some of it can't be taken out. */
export function takeBackGameEdits(
  edits: readonly GameEdit[],
  taken: ReadonlyMap<number, GameEditsTakenRecord>,
  given: GameEditedDraft,
): TakenBackEdits {
  const log = new Map(taken)
  const result: TakenBackEdits = {
    dropped: [],
    log,
    draft: given,
    layoutChanged: false,
    looksChanged: new Set(),
  }
  for (const { seq, undoSeq } of edits) {
    const drop = (reason: string) => result.dropped.push({ seq, reason })
    const record = log.get(undoSeq as number)
    if (!record) {
      drop(takeBackMessages.unknown)
      continue
    }
    if (record.state === 'undone') continue
    log.set(record.seq, { ...record, state: 'undone' })

    const { state, layout, looks, mapOps, ground } = record
    // Reshaped ground is never taken back here, so that an edit of nothing else needs no word.
    if (state !== 'draft' && (layout || looks || mapOps || !ground)) {
      drop(takeBackMessages[state])
      continue
    }
    const back = takeBackGameEdit(record, result.draft)
    result.draft = back.draft
    result.layoutChanged ||= back.layoutChanged
    for (const field of back.looksChanged) result.looksChanged.add(field)
    if (back.missing > 0) drop(takeBackMessages[back.found > 0 ? 'partly' : 'takenBack'])
  }
  return result
}
