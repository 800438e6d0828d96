/** What is left of a draft once some of it is part of the course. */

import { isSourceEdit } from '../changes/change-keys'
import type { DraftChange, HoleOrder } from '../changes/draft-change'
import { layoutElementKey } from '../changes/layout-ops'
import { type DraftLists, marksOf, overwriteKeyOf } from './merge-drafts'
import { onNewHoles } from './new-hole-numbers'
import { oppositeOf, rebaseOnPublished } from './opposite-change'

export type SubmittedEdits = {
  /** What was sent. */
  lists: DraftLists
  /**
   * The draft at that moment; the same, unless a part of it was sent alone. What is missing here is not
   * changed back on the course.
   */
  draft: DraftLists
  /** What takes back the edits of the map, in their order; null where nothing does. */
  mapOpposites: readonly (DraftChange | null)[]
  /** The ids of the game's edits that it holds; unknown where it was sent from elsewhere. */
  gameEdits?: readonly string[]
}

export type EditsSince = {
  lists: DraftLists
  /** Taken back by the player before it was known that they had gone in, and there to stay. */
  submittedDespiteUndo: readonly DraftChange[]
}

const madeByProgram = new WeakSet<DraftChange>()

/** Whether nobody made this edit: it takes back on the course what the player had taken back in the draft. */
export const isMadeByProgram = (change: DraftChange) => madeByProgram.has(change)

/**
 * Later edits of the same things start from what was published, and what was taken back meanwhile is
 * changed back on the course.
 */
export function editsSinceSubmit(
  { lists, draft, mapOpposites }: SubmittedEdits,
  now: DraftLists,
): EditsSince {
  const sent = new Map(
    marksOf(lists).flatMap((marks, list) => marks.map((m, at) => [m, lists[list]![at]!] as const)),
  )
  const sentAt = new Map<string, DraftChange>()
  for (const change of sent.values()) {
    const place = overwriteKeyOf(change)
    if (place !== null) sentAt.set(place, change)
  }
  const sentElements = new Map<string, DraftChange>()
  for (const change of sent.values()) {
    if (change.op === 'layoutAdd') sentElements.set(layoutElementKey(change) ?? '', change)
  }
  sentElements.delete('')

  const nowMarks = marksOf(now)
  const stays = new Set(nowMarks.flat())
  const settled = new Set<DraftChange>()
  const later = now.map((list, index) =>
    list.flatMap((change, at): DraftChange | readonly DraftChange[] => {
      if (sent.has(nowMarks[index]![at]!) || change.op === 'holeOrder') return []
      const element = change.op === 'layoutAdd' && sentElements.get(layoutElementKey(change) ?? '')
      if (element && change.op === 'layoutAdd' && element.op === 'layoutAdd') {
        settled.add(element)
        const { kind, label, holeNumber, pinDay, pinPosition, target } = change
        const retag = { ...(pinDay && { pinDay }), ...(pinPosition && { pinPosition }) }
        return {
          op: 'layoutMove',
          key: layoutElementKey(change)!,
          kind,
          holeNumber,
          ...(label !== undefined && { label }),
          to: change.at,
          from: element.at,
          ...(target !== undefined && { retag: { ...retag, target } }),
        }
      }
      const published = sentAt.get(overwriteKeyOf(change) ?? '')
      if (!published) return change
      // A tee that was corrected takes the place of the one that went in.
      if (change.op !== 'addTee') settled.add(published)
      return rebaseOnPublished(change, published)
    }),
  )

  // The draft may have had another value for it by then.
  const wasThere = new Set([...marksOf(draft).flat(), ...draft.flat().map(overwriteKeyOf)])
  wasThere.delete(null)
  const mapEdits = lists.flat().filter(isSourceEdit)
  const back: DraftChange[] = []
  const submittedDespiteUndo: DraftChange[] = []
  for (const [mark, change] of [...sent].reverse()) {
    const isMine = wasThere.has(mark) || wasThere.has(overwriteKeyOf(change))
    if (stays.has(mark) || !isMine || settled.has(change)) continue
    if (change.op === 'holeOrder') continue
    const opposite = isSourceEdit(change)
      ? (mapOpposites[mapEdits.indexOf(change)] ?? null)
      : oppositeOf(change)
    if (opposite) back.push(opposite)
    else submittedDespiteUndo.push(change)
  }
  const order = lastOrder([...draft, ...now]) ? orderSince(lists, now) : null
  if (order && lastOrder(now)) later.push([order])
  else if (order) back.push(order)
  // Later edits were made under the old numbers.
  const newOrder = lastOrder(lists)
  const [undone, ...since] = [back, ...later].map(list =>
    newOrder ? onNewHoles(list, newOrder) : list,
  )
  for (const change of undone!) madeByProgram.add(change)
  return { lists: [undone!, ...since].filter(list => list.length > 0), submittedDespiteUndo }
}

const lastOrder = (lists: DraftLists) =>
  lists.flat().findLast((change): change is HoleOrder => change.op === 'holeOrder')?.order

/** Holes go by their new numbers once they are renumbered. */
function orderSince(sent: DraftLists, now: DraftLists): HoleOrder | null {
  const published = lastOrder(sent)
  const wanted = lastOrder(now)
  if (!published) return wanted ? { op: 'holeOrder', order: wanted } : null
  const numbers = [...published].sort((a, b) => a - b)
  const order = (wanted ?? numbers).map(hole => numbers[published.indexOf(hole)] ?? hole)
  return order.every((hole, index) => hole === numbers[index]) ? null : { op: 'holeOrder', order }
}
