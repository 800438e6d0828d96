/** A course's card as its draft needs it, and the numbers and names that its rows go by. */
import {
  type CardDraftValue,
  cardDraftKey,
  isBackNineAdded,
  isNewHoleRef,
  missingHoleNumbers,
  newHoleNumber,
  newHoleRef,
} from '../changes/card-draft-keys'
import type { CardValue, FieldChange } from '../changes/draft-change'

export type StoredCard = {
  course: { isNine?: boolean; clubId: string | null }
  holes: { id: string; number: number }[]
  tees: { id: string; name: string | null; isCombo: boolean }[]
  yardages: { id: string; teeId: string; holeId: string; yardage: number | null }[]
}

/** One edited cell of the card. */
export type CardDraft = CardDraftValue & {
  value: CardValue
  /** What the server holds. */
  from?: CardValue
  /** Ready words for values that are ids. */
  label?: string
  fromLabel?: string
  words?: FieldChange['words']
}

export type CardDrafts = ReadonlyMap<string, CardDraft>

/** What a draft changes of a card. */
export type CardCells = {
  editedCells: CardDrafts
  /** Row ids of the tees that it adds. */
  addedRows: readonly string[]
  /** Names of the tees that it takes off. */
  removedTees: readonly string[]
}

export type CardRowLabels = {
  /** By row id; holes that the draft adds are among them. */
  holeNumbers: ReadonlyMap<string, number>
  teeNames: ReadonlyMap<string, string>
  yardageRows: ReadonlyMap<string, { teeId: string; holeId: string }>
  /** A course of nine holes is being made one of eighteen. */
  convertsNine?: true
}

/** The names and numbers by which changes are told. */
export type DraftRowLabels = CardRowLabels & {
  /** The look that the course shows now, by field. */
  lookShown?: Readonly<Record<string, string>>
  /** Of custom assets, by their ids in lower case. */
  assetNames?: ReadonlyMap<string, string>
}

export const noRowLabels: CardRowLabels = {
  holeNumbers: new Map(),
  teeNames: new Map(),
  yardageRows: new Map(),
}

/** The hole that a row belongs to, when that hole is not on the card yet. */
export const draftedHoleNumber = (rowId: string) =>
  rowId.includes(newHoleRef('')) ? newHoleNumber(rowId) : 0

export function cardRowLabels(
  card: StoredCard | null | undefined,
  editedCells: CardDrafts,
  addedRows: readonly string[],
): CardRowLabels {
  const backNineAdded = isBackNineAdded(editedCells)
  const holeNumbers = new Map(card?.holes.map(hole => [hole.id, hole.number]))
  for (const number of addableHoleNumbers(card, editedCells, backNineAdded)) {
    holeNumbers.set(newHoleRef(number), number)
  }

  const teeNames = new Map<string, string>()
  for (const { id, name } of card?.tees ?? []) if (name) teeNames.set(id, name)
  for (const rowId of addedRows) {
    const name = draftedTeeName(editedCells, rowId)
    if (name) teeNames.set(rowId, name)
  }

  const yardageRows = new Map(
    card?.yardages.map(({ id, teeId, holeId }) => [id, { teeId, holeId }]),
  )
  const convertsNine = backNineAdded && card?.course.isNine === true
  return { holeNumbers, teeNames, yardageRows, ...(convertsNine && { convertsNine }) }
}

/** The holes that the card lacks; past the eighteenth, those that the draft reaches. */
function addableHoleNumbers(
  card: StoredCard | null | undefined,
  editedCells: CardDrafts,
  backNineAdded: boolean,
): number[] {
  const missing = missingHoleNumbers(card, backNineAdded)
  const highest = Math.max(0, ...(card?.holes ?? []).map(hole => hole.number))
  const isNine = highest === 9 && !backNineAdded
  if (isNine) return missing
  const drafted = [...editedCells.values()].map(({ rowId }) => draftedHoleNumber(rowId))
  const last = Math.max(0, ...drafted)
  for (let number = Math.max(highest, 18) + 1; number <= last; number++) missing.push(number)
  return missing
}

export function draftedTeeName(editedCells: CardDrafts, rowId: string): string {
  const name = editedCells.get(cardDraftKey({ table: 'tees', rowId, field: 'name' }))?.value
  return typeof name === 'string' ? name.trim() : ''
}

export const addedHoleNumbers = ({ holeNumbers }: CardRowLabels) =>
  [...holeNumbers]
    .filter(([rowId]) => isNewHoleRef(rowId))
    .map(([, number]) => number)
    .sort((a, b) => a - b)
