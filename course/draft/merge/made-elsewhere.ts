/** Tells the edits that came from the player's other machine while this page was open. */
import type { DraftChange } from '../changes/draft-change'
import { canonicalTextOf, type DraftLists } from './merge-drafts'

const madeElsewhere = new WeakSet<DraftChange>()

/** Undo leaves them alone: the player sees another part of the course here. */
export const isMadeElsewhere = (change: DraftChange) => madeElsewhere.has(change)

/** `now` is what the server's answer has made of the draft that was `before`. */
export function noteMadeElsewhere(before: DraftLists, now: DraftLists) {
  const known = new Map(before.flat().map(change => [canonicalTextOf(change), change]))
  for (const change of now.flat()) {
    const same = known.get(canonicalTextOf(change))
    if (!same || madeElsewhere.has(same)) madeElsewhere.add(change)
  }
}
