/** The sets of tees of a course's card as the draft leaves them, with a cell for every hole. */

import { type CardDrafts, draftedHoleNumber } from '../../../course/draft/card/card-rows'
import {
  isNewHoleRef,
  newHoleNumber,
  newYardageRef,
} from '../../../course/draft/changes/card-draft-keys'
import { colorToHex, teeColorOf } from '../../../course/layout/holes/tee-colors'
import type {
  EditableCard,
  EditableHole,
  EditableTee,
} from '../../../server/types/directory-course'
import { draftValue, isFilled } from './record-cells'

export type YardageRow = EditableCard['yardages'][number]
export type TeeCell = { hole: EditableHole; row: YardageRow | null }
export type ListedTee = {
  tee: EditableTee
  isAdded: boolean
  cells: TeeCell[]
}

/** The last hole that the tees are given for: of the record, or filled in the draft. */
export function lastTeeHole(
  card: EditableCard,
  holes: readonly EditableHole[],
  editedCells: CardDrafts,
): number {
  const derived = new Set(
    holes
      .map(({ id }) => id)
      .filter(isNewHoleRef)
      .map(newHoleNumber),
  )
  const drafted = [...editedCells.values()]
    .filter(({ value }) => isFilled(value))
    .map(({ rowId }) => draftedHoleNumber(rowId))
    .filter(number => derived.has(number))
  return Math.max(0, ...card.holes.map(({ number }) => number), ...drafted)
}

const blankRow = (id: string, teeId: string, holeId: string): YardageRow => ({
  id,
  teeId,
  holeId,
  yardage: null,
  par: null,
  playsFromTeeId: null,
})

const blankTee = (id: string): EditableTee => ({
  id,
  name: null,
  isCombo: false,
  source: 'user',
  colorHex: null,
  totalYards: null,
})

export function listTees({
  card,
  holes,
  editedCells,
  addedRows,
  removedTees,
}: {
  card: EditableCard
  holes: readonly EditableHole[]
  editedCells: CardDrafts
  addedRows: readonly string[]
  removedTees: readonly string[]
}): ListedTee[] {
  const last = lastTeeHole(card, holes, editedCells)
  const shown = holes.filter(({ number }) => number <= last)
  const stored = new Map(card.yardages.map(row => [`${row.teeId}/${row.holeId}`, row]))
  const removed = new Set(removedTees)

  const own = card.tees
    .filter(({ name }) => name === null || !removed.has(name))
    .map(tee => ({
      tee,
      isAdded: false,
      cells: shown.map(hole => {
        const row = stored.get(`${tee.id}/${hole.id}`)
        // Nothing could store what a combination plays a hole from that the tee has no yards on.
        if (row || isComboTee(editedCells, tee)) return { hole, row: row ?? null }
        return { hole, row: blankRow(newYardageRef(tee.id, hole.id), tee.id, hole.id) }
      }),
      yards: card.yardages.reduce(
        (sum, { teeId, yardage }) => sum + (teeId === tee.id ? (yardage ?? 0) : 0),
        0,
      ),
    }))
    .sort((a, b) => b.yards - a.yards)
    .map(({ yards: _, ...listed }) => listed)

  const added = addedRows.map(id => ({
    tee: blankTee(id),
    isAdded: true,
    cells: shown.map(hole => ({ hole, row: blankRow(`${id}/${hole.id}`, id, hole.id) })),
  }))
  return [...own, ...added]
}

export const teeName = (editedCells: CardDrafts, { id, name }: EditableTee): string => {
  const value = draftValue(editedCells, { table: 'tees', rowId: id, field: 'name' }, name)
  return typeof value === 'string' ? value.trim() : ''
}

/** Tee boxes and yardages would be either's. */
export function sharesName(editedCells: CardDrafts, tee: EditableTee, tees: readonly ListedTee[]) {
  const nameOf = (one: EditableTee) => teeName(editedCells, one).toLowerCase()
  return nameOf(tee) !== '' && tees.some(one => one.tee !== tee && nameOf(one.tee) === nameOf(tee))
}

export const isComboTee = (editedCells: CardDrafts, { id, isCombo }: EditableTee) =>
  Boolean(draftValue(editedCells, { table: 'tees', rowId: id, field: 'isCombo' }, isCombo))

const yardageCell = (rowId: string, field: string) => ({ table: 'hole_tees', rowId, field })

export const holePar = (editedCells: CardDrafts, { id, par }: EditableHole) =>
  draftValue(editedCells, { table: 'holes', rowId: id, field: 'par' }, par)

export const shownYardage = (editedCells: CardDrafts, row: YardageRow) =>
  draftValue(editedCells, yardageCell(row.id, 'yardage'), row.yardage)

/** Without a par of its own, a tee plays the hole's. */
export const storedTeePar = (editedCells: CardDrafts, { hole, row }: TeeCell) =>
  isFilled(row?.par) ? (row!.par ?? null) : holePar(editedCells, hole)

export const shownTeePar = (editedCells: CardDrafts, cell: TeeCell) =>
  cell.row
    ? draftValue(editedCells, yardageCell(cell.row.id, 'par'), storedTeePar(editedCells, cell))
    : null

export const playsFrom = (editedCells: CardDrafts, row: YardageRow): string | null => {
  const value = draftValue(editedCells, yardageCell(row.id, 'playsFromTeeId'), row.playsFromTeeId)
  return typeof value === 'string' && value !== '' ? value : null
}

/** A combination is as long on a hole as the tee that it plays there. */
export function playedCell(
  editedCells: CardDrafts,
  cell: TeeCell,
  tees: readonly ListedTee[],
): TeeCell {
  const from = cell.row && playsFrom(editedCells, cell.row)
  const played = tees.find(({ tee }) => tee.id === from)
  return played?.cells.find(({ hole }) => hole.id === cell.hole.id) ?? cell
}

export function teeTotals(
  editedCells: CardDrafts,
  cells: readonly TeeCell[],
  played: readonly TeeCell[],
) {
  const sum = (values: unknown[]) =>
    values.reduce<number>((total, value) => total + (typeof value === 'number' ? value : 0), 0)
  return {
    yards: sum(played.map(({ row }) => row && shownYardage(editedCells, row))),
    par: sum(cells.map(cell => shownTeePar(editedCells, cell))),
  }
}

export function teeColour(editedCells: CardDrafts, tee: EditableTee): string {
  const own = draftValue(
    editedCells,
    { table: 'tees', rowId: tee.id, field: 'colorHex' },
    tee.colorHex,
  )
  if (typeof own === 'string' && /^#[\da-f]{6}$/i.test(own)) {
    return own.toLowerCase()
  }
  return colorToHex(teeColorOf(teeName(editedCells, tee), tee.sourceName))
}

/** A combination shows the colours of the tees that it plays from. */
export function comboColours(colours: readonly string[]): string {
  if (colours.length < 2) return colours[0] ?? '#1e293b'
  const at = (index: number) => `${((index / colours.length) * 100).toFixed(2)}%`
  const slices = colours.map((colour, index) => `${colour} ${at(index)} ${at(index + 1)}`)
  return `conic-gradient(from 180deg, ${slices.join(', ')})`
}

export function nextAddedRow(addedRows: readonly string[]): number {
  return 1 + Math.max(0, ...addedRows.map(id => Number(id.split(':')[1]) || 0))
}
