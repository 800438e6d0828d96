/** Keeps the edited cells of a card in their place when the card gets the rows that they were to add. */
import {
  backNineAddedField,
  cardDraftKey,
  isBackNineAdded,
  newHoleNumber,
  newHoleRef,
  newYardageRef,
} from './card-draft-keys'
import { type CardDraft, type CardDrafts, type DraftedCard, draftedHoleNumber } from './card-rows'

/** A card that now ends at the ninth hole would hide what was typed on later ones. */
function withBackNine(drafts: CardDrafts, holes: DraftedCard['holes']): CardDrafts {
  if (isBackNineAdded(drafts) || Math.max(0, ...holes.map(({ number }) => number)) !== 9) {
    return drafts
  }
  const isLonger = [...drafts.values()].some(({ rowId }) => draftedHoleNumber(rowId) > 9)
  if (!isLonger) return drafts
  return new Map(drafts).set(cardDraftKey(backNineAddedField), {
    ...backNineAddedField,
    value: true,
  })
}

/**
 * Somebody else may have added the same holes or yardages meanwhile. What is the same there needs no
 * change any more.
 */
export function draftsOnCard(given: CardDrafts, { holes, yardages }: DraftedCard): CardDrafts {
  const drafts = withBackNine(given, holes)
  const holeIds = new Map(holes.map(({ id, number }) => [newHoleRef(number), id]))
  const yardageIds = new Map(
    yardages.map(({ id, teeId, holeId }) => [newYardageRef(teeId, holeId), id]),
  )
  const rowOnCard = (rowId: string) => {
    const ref = newHoleRef(newHoleNumber(rowId))
    const placed = rowId.replace(ref, holeIds.get(ref) ?? ref)
    return yardageIds.get(placed) ?? placed
  }
  const toMove = [...drafts.values()].filter(({ rowId }) => rowOnCard(rowId) !== rowId)
  if (toMove.length === 0) return drafts

  const rows = new Map<string, object>([...holes, ...yardages].map(row => [row.id, row]))
  const isThere = ({ rowId, field, value }: CardDraft) =>
    (rows.get(rowId) as Record<string, unknown> | undefined)?.[field] === value
  const moved = new Map(toMove.map(draft => [draft, { ...draft, rowId: rowOnCard(draft.rowId) }]))
  // Typed over what another window, which knew the row already, has made of the same cell.
  const replaced = new Set([...moved.values()].map(cardDraftKey))
  const placed = [...drafts.values()].flatMap(draft => {
    const onCard = moved.get(draft)
    if (onCard) return isThere(onCard) ? [] : onCard
    return replaced.has(cardDraftKey(draft)) ? [] : draft
  })
  return new Map(placed.map(draft => [cardDraftKey(draft), draft]))
}
