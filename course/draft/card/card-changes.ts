/** Turns the edited cells of a card into the changes that are saved and submitted. */
import { isUuidText } from '../../sources/document/uuid-text'
import {
  addClubChange,
  cardDraftKey,
  newClubRowId,
  newHoleRef,
  normalizeDraftValue,
  parseNewYardageRef,
} from '../changes/card-draft-keys'
import type {
  AddClub,
  AddHoles,
  AddTee,
  AddYardages,
  ByHole,
  CardChange,
  CardTable,
  FieldChange,
} from '../changes/draft-change'
import {
  addedHoleNumbers,
  type CardCells,
  type CardDraft,
  type CardDrafts,
  type CardRowLabels,
  draftedHoleNumber,
  draftedTeeName,
} from './card-rows'

export type KeyedCardChange = { change: CardChange; key?: string }

export type CardDraftParts = CardCells & { labels: CardRowLabels }

/** `unnamed` lists the added tees that are left out because they have no name yet. */
export function cardChanges({
  editedCells: edited,
  addedRows,
  removedTees,
  labels,
}: CardDraftParts): {
  changes: KeyedCardChange[]
  unnamed: string[]
} {
  const editedCells = new Map([...edited].map(([key, draft]) => [key, normalizeDraftValue(draft)]))
  const club = addClubOp(editedCells)
  const holes = addHolesOp(editedCells, labels)
  const tees = addedRows.map(rowId => ({ rowId, tee: addTeeOp(editedCells, rowId, labels) }))
  const whole: (CardChange | null)[] = [
    club,
    holes,
    ...tees.map(({ tee }) => tee),
    ...addYardagesOps(editedCells, labels),
  ]
  const cells = [...editedCells]
    .filter(([, draft]) => isUuidText(draft.rowId))
    .filter(([, draft]) => !isClubChoiceToLeave(draft, club) && !isNameTakenAway(draft))
    .map(([key, draft]) => ({ change: fieldChange(draft), key }))
  const removals = removedTees.map(name => ({ change: { op: 'removeTee', name } as const }))
  return {
    changes: [
      ...whole.filter(change => change !== null).map(change => ({ change })),
      ...cells,
      ...removals,
    ],
    unnamed: tees.filter(({ tee }) => !tee).map(({ rowId }) => rowId),
  }
}

function fieldChange({ table, rowId, field, value, from = null, words }: CardDraft): FieldChange {
  return {
    op: 'field',
    table: table as CardTable,
    rowId,
    field,
    value,
    from,
    ...(words && { words }),
  }
}

/** What has a name keeps it until it is given another. */
export const isNameTakenAway = (draft: CardDraft) =>
  draft.field === 'name' && normalizeDraftValue(draft).value === null

/** A new club is chosen by adding it. */
const isClubChoiceToLeave = ({ table, field, value }: CardDraft, club: AddClub | null) =>
  table === 'courses' && field === 'clubId' && (club !== null || value === newClubRowId)

const choosesNewClub = (editedCells: CardDrafts) =>
  [...editedCells.values()].some(draft => draft.field === 'clubId' && draft.value === newClubRowId)

/** What was typed of a new club stays when another is chosen, and is not sent. */
export const addClubOp = (editedCells: CardDrafts): AddClub | null =>
  choosesNewClub(editedCells) ? addClubChange(editedCells) : null

export const isNewClubUnnamed = (editedCells: CardDrafts) =>
  choosesNewClub(editedCells) && addClubChange(editedCells) === null

export function addHolesOp(editedCells: CardDrafts, labels: CardRowLabels): AddHoles | null {
  const numbers = addedHoleNumbers(labels)
  const filled = new Set(
    [...editedCells.values()]
      .filter(({ value }) => value !== null)
      .map(({ rowId }) => draftedHoleNumber(rowId)),
  )
  const last = numbers.findLast(number => filled.has(number))
  if (last === undefined) return null
  const cell = (number: number, field: string) => {
    const key = cardDraftKey({ table: 'holes', rowId: newHoleRef(number), field })
    return numberOrNull(editedCells.get(key)?.value)
  }
  const holes = numbers
    .filter(number => number <= last)
    .map(number => ({
      number,
      par: cell(number, 'par'),
      handicap: cell(number, 'handicap'),
      parWomen: cell(number, 'parWomen'),
      handicapWomen: cell(number, 'handicapWomen'),
    }))
  return { op: 'addHoles', holes, ...(labels.convertsNine && { convertNine: true }) }
}

export function addTeeOp(
  editedCells: CardDrafts,
  rowId: string,
  labels: CardRowLabels,
): AddTee | null {
  const tee = teeOf(editedCells, rowId, labels)
  const isCorrected = editedCells.get(cardDraftKey({ table: 'tees', rowId, field: 'name' }))?.from
  if (!tee || !isCorrected) return tee
  const before = new Map(
    [...editedCells].map(([key, draft]) => [key, { ...draft, value: draft.from ?? null }]),
  )
  return { ...tee, published: teeOf(before, rowId, labels) ?? undefined }
}

function teeOf(
  editedCells: CardDrafts,
  rowId: string,
  { holeNumbers, teeNames }: CardRowLabels,
): AddTee | null {
  const name = draftedTeeName(editedCells, rowId)
  if (!name) return null
  const own = [...editedCells.values()].filter(
    draft => draft.table === 'tees' && draft.rowId === rowId,
  )
  const playsFrom: ByHole<string> = {}
  const yardages: ByHole<number> = {}
  const pars: ByHole<number> = {}
  for (const { table, rowId: cellRow, field, value } of editedCells.values()) {
    if (table !== 'hole_tees' || !cellRow.startsWith(`${rowId}/`)) continue
    const hole = holeNumbers.get(cellRow.slice(rowId.length + 1))
    if (hole === undefined) continue
    if (field === 'playsFromTeeId' && typeof value === 'string') {
      const tee = teeNames.get(value)
      if (tee) playsFrom[hole] = tee
    } else if (field === 'yardage' && isPositive(value)) yardages[hole] = value
    else if (field === 'par' && typeof value === 'number') pars[hole] = value
  }
  const isCombo = own.some(({ field, value }) => field === 'isCombo' && Boolean(value))
  const colorHex = own.find(({ field }) => field === 'colorHex')?.value
  const ratings = own.flatMap(({ field, value }) =>
    /(?:Rating|Slope)$/.test(field) && typeof value === 'number' ? [[field, value] as const] : [],
  )
  return {
    op: 'addTee',
    name,
    isCombo,
    ...(isCombo ? { playsFrom } : { yardages, ...(!isEmpty(pars) && { pars }) }),
    ...(typeof colorHex === 'string' && { colorHex }),
    ...(ratings.length > 0 && { ratings: Object.fromEntries(ratings) }),
  }
}

/** Yardages of the card's own tees on holes where they had none. */
export function addYardagesOps(
  editedCells: CardDrafts,
  { holeNumbers }: CardRowLabels,
): AddYardages[] {
  const tees = new Map<string, { yardages: ByHole<number>; pars: ByHole<number> }>()
  for (const { table, rowId, field, value } of editedCells.values()) {
    const row = table === 'hole_tees' ? parseNewYardageRef(rowId) : null
    const hole = row && holeNumbers.get(row.holeId)
    if (!row || !hole) continue
    const tee = tees.get(row.teeId) ?? { yardages: {}, pars: {} }
    tees.set(row.teeId, tee)
    if (field === 'yardage' && isPositive(value)) tee.yardages[hole] = value
    if (field === 'par' && typeof value === 'number') tee.pars[hole] = value
  }
  return [...tees]
    .filter(([, { yardages }]) => !isEmpty(yardages))
    .map(([teeId, { yardages, pars: all }]) => {
      const pars = Object.fromEntries(Object.entries(all).filter(([hole]) => hole in yardages))
      return { op: 'addYardages', teeId, yardages, ...(!isEmpty(pars) && { pars }) }
    })
}

const isPositive = (value: unknown): value is number => typeof value === 'number' && value > 0
const numberOrNull = (value: unknown) => (typeof value === 'number' ? value : null)
const isEmpty = (record: object) => Object.keys(record).length === 0
