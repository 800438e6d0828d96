/** What a player fills in on the card, and of the club. */
import {
  backNineAddedField,
  isNewRef,
  newClubRowId,
} from '../../course/draft/changes/card-draft-keys'
import type { CardField, CardValue } from '../../course/draft/changes/draft-change'
import { addTee, discardTee } from '../../ui/studio/card/added-tees'
import {
  backNineKeys,
  draftValue,
  isFilled,
  isNineHoleCard,
} from '../../ui/studio/card/record-cells'
import { isComboTee, shownYardage, storedTeePar, teeName } from '../../ui/studio/card/tee-list'
import type { Gesture } from '../gesture'
import { neighbour, playedCourse } from '../played-course'
import type { Player } from '../player'
import { cardOf, holeFields, ratings } from '../shown-card'

const teeNames = ['White', 'Gold', 'Silver', 'Blue', 'Red', 'Black']
/** Of two tees that are called alike, nobody can tell whose the yardages are. */
const namesOfB = ['Amber', 'Azure', 'Apricot']

function teesOf({ studio }: Player) {
  const { editedCells, tees, ...card } = cardOf(studio)
  const named = tees.map(listed => ({
    ...listed,
    name: teeName(editedCells, listed.tee),
    isCombo: isComboTee(editedCells, listed.tee),
  }))
  const free = teeNames.filter(name => named.every(tee => tee.name !== name))
  return { ...card, editedCells, tees: named, free }
}

/** As a cell is typed into. */
function type({ studio }: Player, cell: CardField, value: CardValue, from?: CardValue) {
  const { setDraft, unread } = studio.draft()
  setDraft({ ...cell, value }, from ?? null)
  // After a submit, new rows take nothing until they were read.
  const waits =
    unread.length > 0 && (isNewRef(cell.rowId) || [cell.rowId, value].includes(newClubRowId))
  const shown = draftValue(cardOf(studio).editedCells, cell, from)
  if (!waits && (shown ?? '') !== (value ?? '')) {
    throw new Error(`Typed, and not shown: ${cell.table} ${cell.field} ${value}, but ${shown}`)
  }
}

export const cardGestures: Record<string, Gesture> = {
  'type on the card': (player, pick) => {
    const { card, holes } = cardOf(player.studio)
    const stored = holes.filter(({ id }) => card.holes.some(one => one.id === id))
    // Holes that the card lacks are typed into as well.
    const hole = pick(pick([stored, stored, holes]))
    if (!hole) return
    const field = pick(holeFields)
    const value = pick(field.startsWith('par') ? [3, 4, 5, null] : [1, 7, 18, null])!
    type(player, { table: 'holes', rowId: hole.id, field }, value, hole[field])
  },
  /** Also right after a submit, when the page still knows the old one. */
  'type the old value again': (player, pick) => {
    const { card, editedCells } = cardOf(player.studio)
    const cell = pick([...editedCells.values()].filter(({ table }) => table === 'holes'))
    const hole = card.holes.find(({ id }) => id === cell?.rowId)
    if (!cell || !hole) return
    const { table, rowId, field } = cell
    type(player, { table, rowId, field }, hole[field as 'par'], hole[field as 'par'])
  },
  'describe the course': (player, pick) => {
    const { course } = cardOf(player.studio).card
    const [field, value] = pick([
      ['name', 'Old Course'],
      ['name', 'New Course'],
      ['altitudeM', 10],
      ['altitudeM', null],
      ['windTowardDeg', 90],
      ['designer', 'A. Maker'],
      ['designer', ''],
    ])
    type(player, { table: 'courses', rowId: course.id, field }, value, course[field])
  },
  'describe the club': (player, pick) => {
    const { card, editedCells } = cardOf(player.studio)
    const { course, club } = card
    const chosen = editedCells.get(`courses:${course.id}:clubId`)?.value ?? course.clubId
    const field = pick(['name', 'address'])
    const value = pick(['First', 'Second'])
    const rowId = chosen === newClubRowId ? newClubRowId : club!.id
    type(player, { table: 'clubs', rowId, field }, value, rowId === club!.id ? club![field] : null)
  },
  'choose the club': (player, pick) => {
    const { course } = cardOf(player.studio).card
    // The stand-in asks nobody about two new clubs: the later one is the course's.
    const others = [playedCourse.club.id, neighbour.club.id] as const
    const value = player.isB ? pick(others) : pick([newClubRowId, ...others])
    type(player, { table: 'courses', rowId: course.id, field: 'clubId' }, value, course.clubId)
    const name = { table: 'clubs', rowId: newClubRowId, field: 'name' }
    if (value === newClubRowId) type(player, name, 'A new club')
  },
  'make it eighteen holes': (player, pick) => {
    const { card, editedCells } = cardOf(player.studio)
    if (!isNineHoleCard(card)) return
    const { drop } = player.studio.draft()
    if (editedCells.has('holes:backnine:added')) return drop(...backNineKeys(editedCells))
    type(player, backNineAddedField, true)
    const hole = cardOf(player.studio).holes.find(({ number }) => number === pick([10, 14, 18]))
    if (hole) type(player, { table: 'holes', rowId: hole.id, field: 'par' }, 5)
  },
  'add a tee': (player, pick) => {
    const name = pick(teesOf(player).free)
    if (!name) return
    const rowId = addTee(player.studio.draft())
    type(player, { table: 'tees', rowId, field: 'name' }, name)
  },
  'rename a tee': (player, pick) => {
    const { tees, free } = teesOf(player)
    const names = player.isB ? namesOfB.filter(name => tees.every(tee => tee.name !== name)) : free
    const [one, name] = [pick(tees), pick(names)]
    if (one && name)
      type(player, { table: 'tees', rowId: one.tee.id, field: 'name' }, name, one.tee.name)
  },
  'remove a tee': (player, pick) => {
    const { tees } = teesOf(player)
    const one = pick(tees)
    if (!one || tees.length < 2) return
    const draft = player.studio.draft()
    if (one.isAdded) discardTee(draft, one.tee.id)
    else if (one.tee.name) draft.setTeeRemoved(one.tee.name, true)
  },
  'measure a tee': (player, pick) => {
    const { editedCells, tees } = teesOf(player)
    const cell = pick(pick(tees.filter(({ isCombo }) => !isCombo))?.cells.slice(0, 12) ?? [])
    if (!cell?.row) return
    const { row } = cell
    const yards = pick([150, 320, 410, null])
    const yardage = { table: 'hole_tees', rowId: row.id, field: 'yardage' }
    // Such a par is stored only beside yards.
    const canHavePar = isFilled(shownYardage(editedCells, row)) && pick([false, false, true])
    if (!canHavePar) type(player, yardage, yards, row.yardage)
    else
      type(player, { ...yardage, field: 'par' }, pick([3, 4, 5]), storedTeePar(editedCells, cell))
  },
  'rate a tee': (player, pick) => {
    const tee = pick(teesOf(player).tees)?.tee
    if (!tee) return
    const field = pick(['colorHex', ...ratings])
    const value = field === 'colorHex' ? pick(['#112233', '#445566']) : pick([71.4, 72, 120, null])
    type(player, { table: 'tees', rowId: tee.id, field }, value, tee[field])
  },
  'combine tees': (player, pick) => {
    const { tees } = teesOf(player)
    const combos = tees.filter(({ isCombo }) => isCombo)
    const other = pick(combos.length > 0 ? [null, null, ...tees] : tees)
    if (other) {
      const cell = { table: 'tees', rowId: other.tee.id, field: 'isCombo' }
      return type(player, cell, !other.isCombo, other.tee.isCombo)
    }
    const combo = pick(combos)
    const from = pick(tees.filter(({ isCombo, isAdded }) => !isCombo && !isAdded))
    const row = pick(combo?.cells.slice(0, 9) ?? [])?.row
    if (!from || !row) return
    const cell = { table: 'hole_tees', rowId: row.id, field: 'playsFromTeeId' }
    type(player, cell, pick([from.tee.id, from.tee.id, null]), row.playsFromTeeId)
  },
}
