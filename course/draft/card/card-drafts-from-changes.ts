/** Reads the changes of a saved draft back into edited cells of the card. */
import {
  cardDraftKey,
  freeTeeRows,
  newClubRowId,
  newHoleRef,
  newYardageRef,
} from '../changes/card-draft-keys'
import type { AddTee, CardChange, CardValue } from '../changes/draft-change'
import { type CardCells, type CardDraft, draftedTeeName, type StoredCard } from './card-rows'
import { draftsOnCard } from './drafts-on-card'

/** Tees that the draft adds, with what was typed into them. */
export type TeeCells = Omit<CardCells, 'removedTees'>

/** `shown` is what the page has of them: somebody may be typing there. */
export function cardDraftsFromChanges(
  changes: readonly CardChange[],
  card: StoredCard | null | undefined,
  courseId: string,
  shown?: TeeCells,
): CardCells {
  const editedCells = new Map<string, CardDraft>()
  const removedTees: string[] = []
  const keep = (draft: CardDraft) => editedCells.set(cardDraftKey(draft), draft)
  const set = (table: string, rowId: string, field: string, value: CardValue | undefined) => {
    if (value !== undefined && value !== null && value !== '') keep({ table, rowId, field, value })
  }

  const addTees = changes.filter((change): change is AddTee => change.op === 'addTee')
  const addedRows = rowsOfTees(addTees, shown)
  const teeIds = new Map<string, string>()
  for (const { id, name } of card?.tees ?? []) if (name) teeIds.set(nameKey(name), id)
  for (const [index, { name }] of addTees.entries()) teeIds.set(nameKey(name), addedRows[index]!)

  for (const change of changes) {
    switch (change.op) {
      case 'field': {
        const { table, rowId, field, value, from, words } = change
        const kept = value === '' ? null : (value ?? null)
        keep({ table, rowId, field, value: kept, from, ...(words && { words }) })
        break
      }
      case 'addClub': {
        set('clubs', newClubRowId, 'name', change.name)
        set('clubs', newClubRowId, 'address', change.address)
        set('clubs', newClubRowId, 'cityId', change.cityId)
        const from = card?.course.clubId ?? null
        keep({ table: 'courses', rowId: courseId, field: 'clubId', value: newClubRowId, from })
        break
      }
      case 'addHoles':
        for (const { number, ...cells } of change.holes) {
          for (const field of ['par', 'handicap', 'parWomen', 'handicapWomen'] as const) {
            set('holes', newHoleRef(number), field, cells[field])
          }
        }
        break
      case 'addTee': {
        const rowId = addedRows[addTees.indexOf(change)]!
        for (const cell of cellsOfTee(change, rowId, teeIds)) keep(cell)
        for (const before of change.published ? cellsOfTee(change.published, rowId, teeIds) : []) {
          const value = editedCells.get(cardDraftKey(before))?.value ?? null
          keep({ ...before, value, from: before.value })
        }
        break
      }
      case 'addYardages': {
        const row = (hole: string) => newYardageRef(change.teeId, newHoleRef(hole))
        for (const [hole, yards] of Object.entries(change.yardages)) {
          set('hole_tees', row(hole), 'yardage', yards)
        }
        for (const [hole, par] of Object.entries(change.pars ?? {})) {
          set('hole_tees', row(hole), 'par', par)
        }
        break
      }
      case 'removeTee':
        removedTees.push(change.name)
    }
  }
  const cells = { editedCells, addedRows, removedTees }
  return card ? draftsOnCard(cells, card) : cells
}

function cellsOfTee(
  { name, isCombo, colorHex, ratings, yardages, pars, playsFrom }: Omit<AddTee, 'op'>,
  rowId: string,
  teeIds: ReadonlyMap<string, string>,
): CardDraft[] {
  const tee = { name, isCombo: isCombo || null, colorHex, ...ratings }
  const columns = { yardage: yardages, par: pars, playsFromTeeId: playsFrom }
  const cells = [
    ...Object.entries(tee).map(([field, value]) => ({ table: 'tees', rowId, field, value })),
    ...Object.entries(columns).flatMap(([field, byHole = {}]) =>
      Object.entries(byHole).map(([hole, given]) => {
        const value = field === 'playsFromTeeId' ? teeIds.get(nameKey(String(given))) : given
        return { table: 'hole_tees', rowId: `${rowId}/${newHoleRef(hole)}`, field, value }
      }),
    ),
  ]
  return cells.filter((cell): cell is CardDraft => (cell.value ?? '') !== '')
}

export const nameKey = (name: string) => name.trim().toLowerCase()

/** A tee stays in the row that it has, wherever another window's tees come into the list. */
function rowsOfTees(tees: readonly AddTee[], shown?: TeeCells): string[] {
  const { addedRows = [], editedCells = new Map() } = shown ?? {}
  const rows = new Map(addedRows.map(row => [nameKey(draftedTeeName(editedCells, row)), row]))
  const free = freeTeeRows(addedRows)
  return tees.map(({ name }) => {
    const row = rows.get(nameKey(name))
    rows.delete(nameKey(name))
    return row ?? free()
  })
}
