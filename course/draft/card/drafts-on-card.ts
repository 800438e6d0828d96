/**
 * Fits the edited cells of a draft to a card that has changed: it may have the rows by now that the draft was
 * to add.
 */
import {
  backNineAddedField,
  cardDraftKey,
  isBackNineAdded,
  newHoleNumber,
  newHoleRef,
  newYardageRef,
} from '../changes/card-draft-keys'
import {
  type CardCells,
  type CardDraft,
  type CardDrafts,
  draftedHoleNumber,
  type StoredCard,
} from './card-rows'

/** A card that now ends at the ninth hole would hide what was typed on later ones. */
function withBackNine(editedCells: CardDrafts, holes: StoredCard['holes']): CardDrafts {
  if (isBackNineAdded(editedCells) || Math.max(0, ...holes.map(({ number }) => number)) !== 9) {
    return editedCells
  }
  const isLonger = [...editedCells.values()].some(({ rowId }) => draftedHoleNumber(rowId) > 9)
  if (!isLonger) return editedCells
  return new Map(editedCells).set(cardDraftKey(backNineAddedField), {
    ...backNineAddedField,
    value: true,
  })
}

/** What was typed for holes that somebody has taken off the card goes by their numbers, as for any that it lacks. */
export function keepCellsOfGoneHoles<Cells extends CardCells>(
  cells: Cells,
  before: StoredCard | null,
  { holes }: StoredCard,
): Cells {
  const gone = before?.holes.filter(({ id }) => holes.every(hole => hole.id !== id)) ?? []
  if (gone.length === 0) return cells
  const refs = new Map(gone.map(({ id, number }) => [id, newHoleRef(number)]))
  const isTyped = (rowId: string) =>
    cells.editedCells.get(cardDraftKey({ table: 'hole_tees', rowId, field: 'yardage' }))?.value
  const rows = new Map(
    before!.yardages
      .filter(({ id, holeId }) => refs.has(holeId) && isTyped(id))
      .map(({ id, teeId, holeId }) => [id, newYardageRef(teeId, refs.get(holeId)!)]),
  )
  const kept = [...cells.editedCells.values()].map(draft => {
    const [row, holeId = ''] = draft.rowId.split('/')
    const ref = refs.get(holeId)
    const rowId = ref ? `${row}/${ref}` : rows.get(draft.rowId)
    return rowId ? { ...draft, rowId } : draft
  })
  return { ...cells, editedCells: new Map(kept.map(draft => [cardDraftKey(draft), draft])) }
}

/**
 * By their rows, the tees that were corrected while nobody knew that they had gone in: the draft would replace them.
 * Others may have filled in more of them since.
 */
const correctedTees = ({ editedCells, addedRows, removedTees }: CardCells, { tees }: StoredCard) =>
  new Map(
    addedRows.flatMap(rowId => {
      const before = editedCells.get(cardDraftKey({ table: 'tees', rowId, field: 'name' }))?.from
      const tee = tees.find(({ name }) => name !== null && name === before)
      return tee && removedTees.includes(tee.name!) ? [[rowId, tee] as const] : []
    }),
  )

/**
 * Somebody else may have added the same holes or yardages meanwhile. What is the same there needs no
 * change any more.
 */
export function draftsOnCard<Cells extends CardCells>(cells: Cells, card: StoredCard): Cells {
  const { holes, yardages } = card
  const editedCells = withBackNine(cells.editedCells, holes)
  const tees = correctedTees(cells, card)
  const holeIds = new Map(holes.map(({ id, number }) => [newHoleRef(number), id]))
  const yardageIds = new Map(
    yardages.map(({ id, teeId, holeId }) => [newYardageRef(teeId, holeId), id]),
  )
  const rowOnCard = (rowId: string) => {
    const ref = newHoleRef(newHoleNumber(rowId))
    const placed = rowId.replace(ref, holeIds.get(ref) ?? ref)
    const [row = '', holeId] = placed.split('/')
    const teeId = tees.get(row)?.id
    const ofTee = teeId && (holeId ? newYardageRef(teeId, holeId) : teeId)
    return yardageIds.get(ofTee ?? placed) ?? ofTee ?? placed
  }
  const toMove = [...editedCells.values()].filter(({ rowId }) => rowOnCard(rowId) !== rowId)
  if (toMove.length === 0)
    return editedCells === cells.editedCells ? cells : { ...cells, editedCells }

  const rows = new Map<string, object>([...holes, ...yardages].map(row => [row.id, row]))
  const isThere = ({ rowId, field, value, from }: CardDraft) =>
    value === from || (rows.get(rowId) as Record<string, unknown> | undefined)?.[field] === value
  const moved = new Map(toMove.map(draft => [draft, { ...draft, rowId: rowOnCard(draft.rowId) }]))
  // Typed over what another window, which knew the row already, has made of the same cell.
  const replaced = new Set(
    [...moved.values()].filter(({ value, from }) => value !== from).map(cardDraftKey),
  )
  const placed = [...editedCells.values()].flatMap(draft => {
    const onCard = moved.get(draft)
    if (onCard) return isThere(onCard) ? [] : onCard
    return replaced.has(cardDraftKey(draft)) ? [] : draft
  })
  const names = [...tees.values()].map(({ name }) => name)
  return {
    ...cells,
    editedCells: new Map(placed.map(draft => [cardDraftKey(draft), draft])),
    addedRows: cells.addedRows.filter(row => !tees.has(row)),
    removedTees: cells.removedTees.filter(name => !names.includes(name)),
  }
}
