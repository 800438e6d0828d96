/** The names under which a scorecard's unsaved values are kept. */
import type { AddClub, CardField } from './draft-change'

export type CardDraftValue = CardField & { value: unknown }
export type CardDraftValues = ReadonlyMap<string, CardDraftValue>
type Card = { holes?: readonly { number: number }[] | null } | null | undefined

/** A club that is added together with its course. */
export const newClubRowId = 'new-club'

/** Its draft value true says that a card of nine holes is being completed to eighteen. */
export const backNineAddedField = { table: 'holes', rowId: 'backnine', field: 'added' }

const cardOps = ['field', 'addTee', 'removeTee', 'addHoles', 'addYardages', 'addClub']
const newHolePrefix = 'newhole:'
const newYardagePrefix = 'newyd:'

export const cardDraftKey = ({ table, rowId, field }: CardField) => `${table}:${rowId}:${field}`

/** The directory id of a course that is still being added. */
export const isNewCourseId = (id: string) => id === 'new'
/** A row that exists only in the draft. */
export const isNewRef = (rowId: string) => rowId.startsWith('new:')
export const isNewHoleRef = (rowId: string) => rowId.startsWith(newHolePrefix)
const isNewYardageRef = (rowId: string) => rowId.startsWith(newYardagePrefix)
/** A hole or a yardage that the card lacks. */
export const isMissingRow = (rowId: string) => isNewHoleRef(rowId) || isNewYardageRef(rowId)

/** The ids of rows that exist only in the draft. */
export const newTeeRef = (count: number) => `new:${count}`
/** The row of a tee that the draft adds, and those of its yardages. */
export const isOfNewTee = (teeRef: string, rowId: string) =>
  rowId === teeRef || rowId.startsWith(`${teeRef}/`)
/** Gives one after the other that none of these is. */
export function freeTeeRows(taken: readonly string[]) {
  let count = 0
  return () => {
    do count++
    while (taken.includes(newTeeRef(count)))
    return newTeeRef(count)
  }
}
export const newHoleRef = (number: number | string) => `${newHolePrefix}${number}`
export const newYardageRef = (teeId: string, holeId: string) =>
  `${newYardagePrefix}${teeId}/${holeId}`

export const isCardOp = (change: { op: string }) => cardOps.includes(change.op)

export function newHoleNumber(rowId: string): number {
  return Number(rowId.split(newHolePrefix)[1]) || 0
}

export function parseNewYardageRef(rowId: string): { teeId: string; holeId: string } | null {
  const slash = rowId.indexOf('/')
  if (!isNewYardageRef(rowId) || slash < 0) return null
  return { teeId: rowId.slice(newYardagePrefix.length, slash), holeId: rowId.slice(slash + 1) }
}

export const isBackNineAdded = (editedCells: CardDraftValues) =>
  editedCells.get(cardDraftKey(backNineAddedField))?.value === true

/** How many holes the card is completed to. */
export function cardHoleCount(card: Card, backNineAdded: boolean): number {
  const highest = Math.max(0, ...(card?.holes ?? []).map(hole => hole.number))
  if (highest >= 18) return highest
  return highest === 9 && !backNineAdded ? 9 : 18
}

export function missingHoleNumbers(card: Card, backNineAdded: boolean): number[] {
  const present = new Set(card?.holes?.map(hole => hole.number))
  const all = Array.from({ length: cardHoleCount(card, backNineAdded) }, (_, index) => index + 1)
  return all.filter(number => !present.has(number))
}

/** An emptied text field means that there is no value. */
export function normalizeDraftValue<Draft extends { value: unknown }>(draft: Draft): Draft {
  if (typeof draft.value !== 'string') return draft
  return { ...draft, value: draft.value.trim() || null }
}

export function addClubChange(editedCells: CardDraftValues): AddClub | null {
  const drafted = (field: string) => {
    const value = editedCells.get(
      cardDraftKey({ table: 'clubs', rowId: newClubRowId, field }),
    )?.value
    return typeof value === 'string' ? value : null
  }
  const name = (drafted('name') ?? '').trim()
  if (name.length < 2) return null
  return { op: 'addClub', name, address: drafted('address'), cityId: drafted('cityId') }
}
