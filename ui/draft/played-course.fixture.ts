/**
 * The course of the random plays, as text by the name of each thing, and what changes make of it: at the server,
 * and on a page that shows a draft over it.
 */
import type { GroundSetting } from '../../course/catalogs/surfaces/ground-settings'
import type { AddTee, DraftChange } from '../../course/draft/changes/draft-change'
import { layoutElementKey } from '../../course/draft/changes/layout-ops'
import type { PreparedSources } from '../../course/sources/document/prepared-sources'
import type { EditableCard } from '../../server/types/directory-course'
import { newCourseCard } from '../studio/card/record-cells'

export type Values = Readonly<Record<string, string>>

export const courseAtFirst: Values = {
  grass: 'x',
  ground: 'x',
  'par 1': '4',
  'tee White': '1',
  size: '1000',
  green: '0',
  water: 'pond',
  trees: '0',
}

// Rows of the card

const teeNames = ['White', 'Blue', 'Red']
const digits = (number: number) => String(number).padStart(6, '0')

const rowId = (tee: string | null, hole = 0) =>
  `00000000-0000-4000-8000-${digits(tee ? teeNames.indexOf(tee) + 1 : 0)}${digits(hole)}`

const placeOfRow = (id: string) => ({
  tee: teeNames[Number(id.slice(-12, -6)) - 1],
  hole: Number(id.slice(-6)),
})

const cellName = (id: string) => {
  const { tee = 'par', hole } = placeOfRow(id)
  return `${tee} ${hole}`
}

const nameAfter = (kind: string, name: string) =>
  name.startsWith(`${kind} `) ? name.slice(kind.length + 1) : []

export function cardOf(course: Values): EditableCard {
  const names = Object.keys(course)
  const holes = names.flatMap(name => nameAfter('par', name)).map(Number)
  const tees = names.filter(name => course[name]).flatMap(name => nameAfter('tee', name))
  return {
    ...newCourseCard,
    course: { ...newCourseCard.course, clubId: null },
    holes: holes.map(number => ({
      id: rowId(null, number),
      number,
      par: Number(course[`par ${number}`]) || null,
      handicap: null,
      parWomen: null,
      handicapWomen: null,
    })),
    tees: tees.map(name => ({
      id: rowId(name),
      name,
      isCombo: false,
      source: 'user',
      colorHex: null,
      totalYards: null,
    })),
    yardages: tees.flatMap(tee =>
      holes.flatMap(hole => {
        const yards = course[`${tee} ${hole}`]
        if (!yards) return []
        const row = { teeId: rowId(tee), holeId: rowId(null, hole), yardage: Number(yards) }
        return { id: rowId(tee, hole), ...row, par: null, playsFromTeeId: null }
      }),
    ),
  }
}

// The map

export const ring = (x: number, height = 5): [number, number][] => [
  [x, 0],
  [x + 5, 0],
  [x, height],
]

export const sourcesOf = (course: Values): PreparedSources => ({
  version: 1,
  context: {},
  units: [
    { id: 'u-green', slot: 'osmGolf.greens', value: { $pts: 'green' } },
    ...Object.entries(course).flatMap(([name, text]) => {
      const id = nameAfter('unit', name)
      return typeof id === 'string'
        ? { id, slot: 'groundSettings' as const, value: JSON.parse(text) }
        : []
    }),
  ],
  pointLists: [{ id: 'green', points: ring(Number(course.green)) }],
})

// Changes

/** What a change of a single value is about, and says was there before; null for all others. */
export function replacedValue(change: DraftChange): { name: string; from?: string } | null {
  const before = 'from' in change && { from: String(change.from ?? '') }
  switch (change.op) {
    case 'look':
      return { name: change.field, ...before }
    case 'field':
      return { name: cellName(change.rowId), ...before }
    case 'water':
      return { name: 'water', ...before }
    case 'points':
      // Known only where the player has put their own over it.
      return { name: 'green', ...before }
    case 'canvas':
      return { name: 'size' }
    default:
      return null
  }
}

const yardsOf = (tee: string, yardages: AddTee['yardages'] = {}) =>
  Object.fromEntries(
    Object.entries(yardages).map(([hole, yards]) => [`${tee} ${hole}`, String(yards)]),
  )

function valuesOf(course: Values, change: DraftChange): Values {
  switch (change.op) {
    case 'look':
      return { [change.field]: change.value }
    case 'field':
      return { [cellName(change.rowId)]: String(change.value ?? '') }
    case 'addHoles':
      return Object.fromEntries(
        change.holes.map(({ number, par }) => {
          const name = `par ${number}`
          return [name, String(par ?? course[name] ?? '')]
        }),
      )
    case 'addTee': {
      const name = `tee ${change.name}`
      return {
        [name]: String(Number(course[name] ?? 0) + 1),
        ...yardsOf(change.name, change.yardages),
      }
    }
    case 'removeTee': {
      const own = Object.keys(course).filter(name => name.startsWith(`${change.name} `))
      return Object.fromEntries([`tee ${change.name}`, ...own].map(name => [name, '']))
    }
    case 'addYardages':
      return yardsOf(placeOfRow(change.teeId).tee!, change.yardages)
    case 'canvas':
      return { size: String(change.innerMeters) }
    case 'points':
      return { green: String(change.points[0]![0]) }
    case 'water':
      return { water: change.value }
    case 'add':
    case 'unit':
      return { [`unit ${change.unitId}`]: JSON.stringify(change.value) }
    case 'layoutAdd':
      return { [layoutElementKey(change) ?? `pin-1-${change.at.lon}`]: String(change.at.lon) }
    case 'layoutMove':
      return { [change.key]: String(change.to.lon) }
    case 'tree':
      return {}
    default:
      throw new Error(`nobody made ${change.op}`)
  }
}

/** Trees of one name are one tree. One that goes in twice stands there twice. */
const countTrees = (changes: readonly DraftChange[]) =>
  new Set(
    changes.flatMap(change =>
      change.op === 'tree' && change.edit.op === 'add' ? change.edit.ref : [],
    ),
  ).size

/** The changes of one draft. A tee may be removed to make room for another of its name. */
export function withChanges(course: Values, changes: readonly DraftChange[]): Values {
  let values = { ...course, trees: String(Number(course.trees) + countTrees(changes)) }
  const [removals, others] = [true, false].map(isRemoval =>
    changes.filter(({ op }) => (op === 'removeTee') === isRemoval),
  )
  for (const change of [...removals!, ...others!]) {
    values = { ...values, ...valuesOf(values, change) }
  }
  return values
}

/** As a player sees it, to whom the names of pins and settings say nothing. */
export const seen = (course: Values): Values =>
  Object.fromEntries(
    Object.entries(course).flatMap(([name, value]) => {
      if (value === '') return []
      if (name.startsWith('pin-')) return [[`pin at ${value}`, 'stands']]
      if (!name.startsWith('unit ')) return [[name, value]]
      const setting: GroundSetting = JSON.parse(value)
      return [[setting.key, String(setting.value)]]
    }),
  )
