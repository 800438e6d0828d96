/** What a player fills in on the card, and of the club. */
import { backNineAddedField, newClubRowId } from '../../course/draft/changes/card-draft-keys'
import type { CardField, CardValue } from '../../course/draft/changes/draft-change'
import { addTee, discardTee } from '../../ui/studio/card/added-tees'
import { backNineKeys, isNineHoleCard } from '../../ui/studio/card/record-cells'
import { isComboTee, storedTeePar, teeName } from '../../ui/studio/card/tee-list'
import type { Gesture, Outcome, PickOne } from '../gesture'
import { neighbour, playedCourse } from '../played-course'
import type { Player } from '../player'
import { anything } from '../shown'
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

/** Every other time one that the draft has added. */
function pickTee<Tee extends { isAdded: boolean }>(pick: PickOne, tees: readonly Tee[]) {
  const added = tees.filter(({ isAdded }) => isAdded)
  return pick(added.length > 0 ? pick([added, tees]) : tees)
}

type Cell = Pick<CardField, 'table' | 'rowId' | 'field'> & { value: CardValue }

/** As a cell is typed into. `thing` is what shows the value then, and `fact` what it is called there. */
function type(
  { studio }: Player,
  { value, ...cell }: Cell,
  from: CardValue | undefined,
  thing: string,
  fact = cell.field,
): Outcome {
  studio.draft().setDraft({ ...cell, value }, from ?? null)
  return { key: thing, facts: { [fact]: value } }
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
    const cell = { table: 'holes', rowId: hole.id, field, value }
    return type(player, cell, hole[field], `hole ${hole.number}`)
  },
  /** Also right after a submit, when the page still knows the old one. */
  'type the old value again': (player, pick) => {
    const { card, editedCells } = cardOf(player.studio)
    const cell = pick([...editedCells.values()].filter(({ table }) => table === 'holes'))
    const hole = card.holes.find(({ id }) => id === cell?.rowId)
    if (!cell || !hole) return
    const { table, rowId, field } = cell
    const value = hole[field as 'par']
    return type(player, { table, rowId, field, value }, value, `hole ${hole.number}`)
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
    const cell = { table: 'courses', rowId: course.id, field, value }
    return type(player, cell, course[field], 'the course')
  },
  'describe the club': (player, pick) => {
    const { card, editedCells } = cardOf(player.studio)
    const { course, club } = card
    const chosen = editedCells.get(`courses:${course.id}:clubId`)?.value ?? course.clubId
    const field = pick(['name', 'address'])
    const value = pick(['First', 'Second'])
    const rowId = chosen === newClubRowId ? newClubRowId : club!.id
    const from = rowId === club!.id ? club![field] : null
    const described = type(player, { table: 'clubs', rowId, field, value }, from, 'the club')
    // The page has the fields of the old club until the course is at the other.
    return [newClubRowId, club!.id].includes(String(chosen)) ? described : []
  },
  'choose the club': (player, pick) => {
    const { course } = cardOf(player.studio).card
    const value = pick([newClubRowId, playedCourse.club.id, neighbour.club.id])
    const cell = { table: 'courses', rowId: course.id, field: 'clubId', value }
    type(player, cell, course.clubId, 'the club')
    const itsFacts = { key: 'the club', facts: { name: anything, address: anything } }
    const name = { table: 'clubs', rowId: newClubRowId, field: 'name', value: 'A new club' }
    return value === newClubRowId ? [itsFacts, type(player, name, null, 'the club')] : itsFacts
  },
  'make it eighteen holes': (player, pick) => {
    const { card, editedCells } = cardOf(player.studio)
    if (!isNineHoleCard(card)) return
    const { drop, setDraft } = player.studio.draft()
    if (editedCells.has('holes:backnine:added')) return drop(...backNineKeys(editedCells))
    setDraft({ ...backNineAddedField, value: true }, null)
    const hole = cardOf(player.studio).holes.find(({ number }) => number === pick([10, 14, 18]))
    if (!hole) return
    const cell = { table: 'holes', rowId: hole.id, field: 'par', value: 5 }
    return type(player, cell, null, `hole ${hole.number}`)
  },
  'add a tee': (player, pick) => {
    const name = pick(teesOf(player).free)
    if (!name) return
    const rowId = addTee(player.studio.draft())
    return type(player, { table: 'tees', rowId, field: 'name', value: name }, null, rowId)
  },
  'rename a tee': (player, pick) => {
    const { tees, free } = teesOf(player)
    const names = player.isB ? namesOfB.filter(name => tees.every(tee => tee.name !== name)) : free
    const [one, value] = [pick(tees), pick(names)]
    if (!one || !value) return
    const { id, name } = one.tee
    return type(player, { table: 'tees', rowId: id, field: 'name', value }, name, id)
  },
  'remove a tee': (player, pick) => {
    const { tees } = teesOf(player)
    const one = pick(tees)
    if (!one || tees.length < 2) return
    const draft = player.studio.draft()
    if (one.isAdded) discardTee(draft, one.tee.id)
    else if (one.tee.name) draft.setTeeRemoved(one.tee.name, true)
    return { key: one.tee.id, isGone: true }
  },
  'measure a tee': (player, pick) => {
    const { editedCells, tees } = teesOf(player)
    const single = tees.filter(({ isCombo }) => !isCombo)
    const one = pickTee(pick, single)
    const cell = pick(one?.cells.slice(0, 12) ?? [])
    if (!one || !cell?.row) return
    const { hole, row } = cell
    const yards = pick([150, 320, 410, null])
    const typed = { table: 'hole_tees', rowId: row.id } as const
    const { number } = hole
    const yardage = { ...typed, field: 'yardage', value: yards }
    const measured = type(player, yardage, row.yardage, one.tee.id, `yards on ${number}`)
    // Such a par is stored only beside yards.
    if (!yards || pick([false, true])) return measured
    // Without a par of its own, a tee plays the hole's.
    const [par, ofHole] = [pick([3, 4, 5]), storedTeePar(editedCells, cell)]
    type(player, { ...typed, field: 'par', value: par }, ofHole, one.tee.id)
    const facts = { [`par on ${number}`]: par === ofHole ? anything : par }
    return [measured, { key: one.tee.id, facts }]
  },
  'rate a tee': (player, pick) => {
    const { tee } = pickTee(pick, teesOf(player).tees) ?? {}
    if (!tee) return
    const field = pick(['colorHex', ...ratings])
    const value = field === 'colorHex' ? pick(['#112233', '#445566']) : pick([71.4, 72, 120, null])
    const cell = { table: 'tees', rowId: tee.id, field, value }
    return type(player, cell, tee[field], tee.id, field === 'colorHex' ? 'colour' : field)
  },
  'combine tees': (player, pick) => {
    const { tees } = teesOf(player)
    const combos = tees.filter(({ isCombo }) => isCombo)
    const other = pick(combos.length > 0 ? [null, null, ...tees] : tees)
    if (other) {
      const { id, isCombo } = other.tee
      const cell = { table: 'tees', rowId: id, field: 'isCombo', value: !other.isCombo }
      return type(player, cell, isCombo, id)
    }
    const combo = pick(combos)
    const from = pick(tees.filter(({ isCombo, isAdded }) => !isCombo && !isAdded))
    const { hole, row } = pick(combo?.cells.slice(0, 9) ?? []) ?? {}
    if (!combo || !from || !hole || !row) return
    const value = pick([from.tee.id, from.tee.id, null])
    const cell = { table: 'hole_tees', rowId: row.id, field: 'playsFromTeeId', value }
    type(player, cell, row.playsFromTeeId, combo.tee.id)
    return { key: combo.tee.id, facts: { [`from on ${hole.number}`]: value && from.name } }
  },
}
