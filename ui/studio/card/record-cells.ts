/** How the cells of a course's record are read: the draft's value first, then the server's. */

import { type CardDrafts, draftedHoleNumber } from '../../../course/draft/card/card-rows'
import { holeListWords } from '../../../course/draft/card/hole-checks'
import {
  backNineAddedField,
  cardDraftKey,
  cardHoleCount,
  isBackNineAdded,
  missingHoleNumbers,
  newClubRowId,
  newHoleRef,
} from '../../../course/draft/changes/card-draft-keys'
import type { CardField, CardValue } from '../../../course/draft/changes/draft-change'
import { parseCertainNumber } from '../../../course/locale-number'
import type { EditableCard, EditableHole } from '../../../server/types/directory-course'

export const draftValue = <Stored>(
  editedCells: CardDrafts,
  cell: CardField,
  stored: Stored,
): Stored | CardValue => {
  const draft = editedCells.get(cardDraftKey(cell))
  return draft ? draft.value : stored
}

export const isFilled = (value: unknown) => value !== null && value !== undefined && value !== ''

export function parseCardNumber(text: string): number | null {
  const number = text.trim() === '' ? Number.NaN : parseCertainNumber(text)
  return Number.isFinite(number) ? number : null
}

/** Typed where a number belongs, this says none that fits. */
export const isNoNumber = (text: string | null, fits: (number: number) => boolean) =>
  text !== null && text.trim() !== '' && !fits(parseCardNumber(text) ?? Number.NaN)

const isPositive = (number: number) => number > 0
/** Of strokes, holes or yards. */
export const isCount = (number: number) => Number.isInteger(number) && isPositive(number)
const isBearing = (number: number) => number >= 0 && number <= 360

/** The numbers that a field may take, and how it asks for one. */
export const numberKinds = {
  any: [Number.isFinite, 'a number'],
  positive: [isPositive, 'a number above 0'],
  bearing: [isBearing, 'a number from 0 to 360'],
} as const

/** The record of a course that is being added. */
export const newCourseCard: EditableCard = {
  courseId: 'new',
  title: '',
  course: {
    id: 'new',
    name: '',
    clubId: newClubRowId,
    altitudeM: null,
    windTowardDeg: null,
    designer: null,
    isFantasy: false,
    position: null,
  },
  club: {
    id: newClubRowId,
    name: null,
    address: null,
    cityId: null,
    city: null,
    state: null,
    country: null,
    courses: [],
  },
  holes: [],
  tees: [],
  yardages: [],
  pending: [],
}

/** Corrections that were sent and wait to be published, by the cell they change. */
export type PendingCells = ReadonlyMap<string, EditableCard['pending'][number]>

export function pendingCells({ pending }: Pick<EditableCard, 'pending'>): PendingCells {
  const cells = new Map<string, EditableCard['pending'][number]>()
  for (const entry of pending) {
    const key = cardDraftKey({
      table: entry.targetTable,
      rowId: entry.targetId,
      field: entry.targetKey,
    })
    if (!cells.has(key)) cells.set(key, entry)
  }
  return cells
}

export const notPublished = (value: unknown) =>
  `${isFilled(value) ? String(value) : '—'} not published`

/** The holes of the card, and blank ones for those that it lacks. */
export function recordHoles(card: EditableCard, editedCells: CardDrafts): EditableHole[] {
  const missing = missingHoleNumbers(card, isBackNineAdded(editedCells)).map(number => ({
    id: newHoleRef(number),
    number,
    par: null,
    handicap: null,
    parWomen: null,
    handicapWomen: null,
  }))
  return [...card.holes, ...missing].sort((a, b) => a.number - b.number)
}

/** Says which holes have the same stroke index: the first such index of the card, and of the women's. */
export function sharedIndexes(editedCells: CardDrafts, holes: readonly EditableHole[]): string[] {
  return (['handicap', 'handicapWomen'] as const).flatMap(field => {
    const numbersOf = new Map<unknown, number[]>()
    for (const { id: rowId, number, [field]: stored } of holes) {
      const index = draftValue(editedCells, { table: 'holes', rowId, field }, stored)
      if (isFilled(index)) numbersOf.set(index, [...(numbersOf.get(index) ?? []), number])
    }
    const shared = [...numbersOf].find(([, numbers]) => numbers.length > 1)
    if (!shared) return []
    const [index, numbers] = shared
    const whose = field === 'handicap' ? 'stroke index' : "the women's stroke index"
    return [`${holeListWords(numbers)} share ${whose} ${index}.`]
  })
}

export const isNineHoleCard = (card: EditableCard) =>
  card.holes.length > 0 && cardHoleCount(card, false) === 9

/** The keys of what makes a nine an eighteen. */
export const backNineKeys = (editedCells: CardDrafts): string[] => [
  ...[...editedCells].filter(([, { rowId }]) => draftedHoleNumber(rowId) > 9).map(([key]) => key),
  cardDraftKey(backNineAddedField),
]

export function splitIntoNines<Item>(items: readonly Item[]): Item[][] {
  const nines: Item[][] = []
  for (let at = 0; at < items.length; at += 9) nines.push(items.slice(at, at + 9))
  return nines
}

/** Altitudes are stored in metres and shown in feet. */
export const metresPerFoot = 0.3048

const compassPoints = 'N NNE NE ENE E ESE SE SSE S SSW SW WSW W WNW NW NNW'.split(' ')

export const compassPoint = (degrees: number) =>
  compassPoints[Math.round((((degrees % 360) + 360) % 360) / 22.5) % 16]!

const plainName = (name: string) =>
  name
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^a-z0-9]/g, '')

export const isSameName = (a: string, b: string) =>
  plainName(a) !== '' && plainName(a) === plainName(b)
