/** Keeps the edited cells of a card in their place when the card gets the rows that they were to add. */
import { cardDraftKey, newHoleNumber, newHoleRef, newYardageRef } from './card-draft-keys'
import type { CardDraft, CardDrafts, DraftedCard } from './card-rows'

/**
 * Somebody else may have added the same holes or yardages meanwhile. What is the same there needs no
 * change any more.
 */
export function draftsOnCard(drafts: CardDrafts, { holes, yardages }: DraftedCard): CardDrafts {
  const holeIds = new Map(holes.map(({ id, number }) => [newHoleRef(number), id]))
  const yardageIds = new Map(
    yardages.map(({ id, teeId, holeId }) => [newYardageRef(teeId, holeId), id]),
  )
  const rowOnCard = (rowId: string) => {
    const ref = newHoleRef(newHoleNumber(rowId))
    const placed = rowId.replace(ref, holeIds.get(ref) ?? ref)
    return yardageIds.get(placed) ?? placed
  }
  if ([...drafts.values()].every(({ rowId }) => rowOnCard(rowId) === rowId)) return drafts

  const rows = new Map<string, object>([...holes, ...yardages].map(row => [row.id, row]))
  const isThere = ({ rowId, field, value }: CardDraft) =>
    (rows.get(rowId) as Record<string, unknown> | undefined)?.[field] === value
  const moved = [...drafts.values()].flatMap(draft => {
    const rowId = rowOnCard(draft.rowId)
    const placed = { ...draft, rowId }
    return rowId !== draft.rowId && isThere(placed) ? [] : placed
  })
  return new Map(moved.map(draft => [cardDraftKey(draft), draft]))
}
