/** Brings together what one player changed in two windows, or on two machines. */

import { canonicalJson } from './canonical-json'
import { changeKey, isMapBatchChange } from './change-keys'
import type { DraftChange } from './draft-change'
import type { DraftList } from './draft-lists'

type Lists = readonly DraftList[]

const textsOf = (lists: Lists) => new Set(lists.flat().map(canonicalJson))

/** A cell or a field has one value, whereas a shape is edited again and again. */
const placeOf = (change: DraftChange) => (isMapBatchChange(change) ? null : changeKey(change))

/** `theirs`, with all that was put into `mine` and taken out of it since both were `base`. */
export function mergeDraftLists(base: Lists, mine: Lists, theirs: Lists): DraftList[] {
  const [before, now, others] = [textsOf(base), textsOf(mine), textsOf(theirs)]
  const added = mine.map(list =>
    list.filter(change => {
      const text = canonicalJson(change)
      return !before.has(text) && !others.has(text)
    }),
  )
  const replaced = new Set(added.flat().map(placeOf))
  replaced.delete(null)
  const kept = theirs.map(list =>
    list.filter(change => {
      const text = canonicalJson(change)
      return !replaced.has(placeOf(change)) && (now.has(text) || !before.has(text))
    }),
  )
  return [...kept, ...added].filter(list => list.length > 0)
}

/** Whether nothing was taken back since: a new value in the same place is only a further change. */
export function holdsAll(now: Lists, earlier: Lists): boolean {
  const texts = textsOf(now)
  const places = new Set(now.flat().map(placeOf))
  places.delete(null)
  return earlier
    .flat()
    .every(change => texts.has(canonicalJson(change)) || places.has(placeOf(change)))
}
