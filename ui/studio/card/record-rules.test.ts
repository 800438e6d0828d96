import { expect, test } from 'vitest'
import type { CardDraft, CardDrafts } from '../../../course/draft/card/card-rows'
import { cardDraftKey } from '../../../course/draft/changes/card-draft-keys'
import type { EditableCard } from '../../../server/types/directory-course'
import { matchRegion } from './match-region'
import { nineConversionTexts } from './nine-conversion-note'
import {
  compassPoint,
  isSameName,
  newCourseCard,
  parseCardNumber,
  recordHoles,
  sharedIndexes,
} from './record-cells'
import { recordStepCheck } from './record-step-check'
import {
  comboColours,
  listTees,
  nextAddedRow,
  playedCell,
  sharesName,
  shownTeePar,
  teeTotals,
} from './tee-list'

const drafted = (...cells: [cell: string, value: CardDraft['value']][]): CardDrafts =>
  new Map(
    cells.map(([cell, value]) => {
      const [table, rowId, field] = cell.split(' ') as [string, string, string]
      return [cardDraftKey({ table, rowId, field }), { table, rowId, field, value }]
    }),
  )

/** Every hole is a par 4, and each tee plays it at the given length. */
function cardOf(holeCount: number, tees: Record<string, number> = {}): EditableCard {
  const holes = Array.from({ length: holeCount }, (_, index) => ({
    id: `h${index + 1}`,
    number: index + 1,
    par: 4,
    handicap: null,
    parWomen: null,
    handicapWomen: null,
  }))
  return {
    ...newCourseCard,
    holes,
    tees: Object.keys(tees).map(name => ({ id: name, name, isCombo: name === 'Combo' })),
    yardages: Object.entries(tees).flatMap(([teeId, yardage]) =>
      holes.map(({ id }) => ({ id: `${teeId}-${id}`, teeId, holeId: id, yardage })),
    ),
  }
}

const teesOf = (card: EditableCard, editedCells = drafted(), addedRows: string[] = []) =>
  listTees({ card, holes: recordHoles(card, editedCells), editedCells, addedRows, removedTees: [] })

test.each([
  { on: 0, shown: 18 },
  { on: 9, shown: 9 },
  { on: 12, shown: 18 },
  { on: 27, shown: 27 },
])('a card of $on holes is shown with $shown', ({ on, shown }) => {
  expect(recordHoles(cardOf(on), drafted())).toHaveLength(shown)
})

test('a tee that becomes a combination has no cell where it has no yards: its choice would be lost', () => {
  const card = { ...cardOf(9, { Blue: 380, White: 300 }), yardages: [] }
  const [blue, white] = teesOf(card, drafted(['tees White isCombo', true]))
  expect([blue!.cells[0]!.row?.id, white!.cells[0]!.row]).toEqual(['newyd:Blue/h1', null])
})

test('tees that are called alike are told so, until one is renamed', () => {
  const sharing = (...cells: Parameters<typeof drafted>) => {
    const editedCells = drafted(...cells)
    const tees = teesOf(cardOf(9, { Blue: 380, White: 300 }), editedCells, ['new:1', 'new:2'])
    return tees.flatMap(({ tee }) => (sharesName(editedCells, tee, tees) ? tee.id : []))
  }
  expect(sharing()).toEqual([])
  expect(sharing(['tees new:1 name', 'white '])).toEqual(['White', 'new:1'])
  expect(sharing(['tees new:1 name', 'White'], ['tees White name', 'Gold'])).toEqual([])
})

test('tees run from the longest to the added, as far as holes are filled in', () => {
  const card = cardOf(9, { Red: 250, Blue: 380, Unmeasured: 0 })
  expect(teesOf(card, drafted(), ['new:1']).map(({ tee }) => tee.id)).toEqual([
    'Blue',
    'Red',
    'Unmeasured',
    'new:1',
  ])
  const longer = drafted(['holes backnine added', true], ['hole_tees new:1/newhole:14 par', 5])
  const [blue, , , added] = teesOf(card, longer, ['new:1'])
  expect(blue?.cells.map(({ hole }) => hole.number).at(-1)).toBe(14)
  expect(blue?.cells.at(-1)?.row?.id).toBe('newyd:Blue/newhole:14')
  expect([0, 13].map(at => shownTeePar(longer, added!.cells[at]!))).toEqual([4, 5])
})

test('a combination is as long as the tees that it is made of, before it is submitted, too', () => {
  const editedCells = drafted(
    ['hole_tees new:1/h1 playsFromTeeId', 'Blue'],
    ['hole_tees new:1/h2 playsFromTeeId', 'White'],
    ['hole_tees White-h2 yardage', 310],
  )
  const tees = teesOf(cardOf(9, { Blue: 380, White: 300 }), editedCells, ['new:1'])
  const { cells } = tees.at(-1)!
  const played = cells.map(cell => playedCell(editedCells, cell, tees))
  expect(teeTotals(editedCells, cells, played)).toEqual({ yards: 690, par: 36 })
})

test('an added tee never takes the id of another', () => {
  expect(nextAddedRow([])).toBe(1)
  expect(nextAddedRow(['new:2'])).toBe(3)
})

const check = (
  section: 'club' | 'scorecard' | 'teeCard',
  card: EditableCard,
  editedCells = drafted(),
) =>
  recordStepCheck(section, {
    card,
    editedCells,
    holes: recordHoles(card, editedCells),
    tees: teesOf(card, editedCells, ['new:1']),
    isPractice: false,
  })

test.each([
  ['club', cardOf(9), drafted(), 'Give the course its name.'],
  ['club', cardOf(9), drafted(['courses new name', 'Heath']), null],
  [
    'club',
    cardOf(9),
    drafted(['courses new name', 'Heath'], ['courses new clubId', 'new-club']),
    'Give the new club its name.',
  ],
  ['teeCard', cardOf(0), drafted(), 'Give hole 1 its par.'],
  ['scorecard', cardOf(0), drafted(['holes newhole:3 par', 4]), 'Hole 1 needs its par.'],
  ['scorecard', cardOf(9), drafted(['holes h9 par', null]), null],
  [
    'scorecard',
    cardOf(0),
    drafted(['holes newhole:1 par', 4], ['holes newhole:2 handicap', 4]),
    'Hole 2 needs its par.',
  ],
  ['scorecard', cardOf(9), drafted(['holes h8 par', null]), 'Hole 8 needs its par.'],
  ['teeCard', cardOf(9), drafted(), 'Add a tee and give it a name.'],
  ['teeCard', cardOf(9, { Combo: 300 }), drafted(), null],
  ['teeCard', cardOf(9, { Blue: 300 }), drafted(), null],
  [
    'teeCard',
    cardOf(9, { Blue: 300 }),
    drafted(['hole_tees Blue-h4 yardage', null]),
    'Blue has no yardage on hole 4.',
  ],
  [
    'teeCard',
    cardOf(9, { Blue: 300 }),
    drafted(['tees new:1 name', 'Gold']),
    'Gold has no yardage on hole 1.',
  ],
] as const)('step %s lacks something (%#)', (section, card, editedCells, missing) => {
  expect(check(section, card, editedCells)).toBe(missing)
})

test('holes with the same stroke index are named', () => {
  const editedCells = drafted(
    ['holes h1 handicap', 4],
    ['holes h3 handicap', 4],
    ['holes h4 handicap', 5],
  )
  expect(sharedIndexes(editedCells, cardOf(9).holes)).toEqual([
    'Holes 1 and 3 share stroke index 4.',
  ])
})

test('compass points, names and colours', () => {
  expect([350, 11.25, 200, -90].map(compassPoint)).toEqual(['N', 'NNE', 'SSW', 'W'])
  expect(isSameName('José Smith', 'jose-smith')).toBe(true)
  expect(isSameName('', '')).toBe(false)
  expect(comboColours(['#000000', '#ffffff', '#ff0000'])).toBe(
    'conic-gradient(from 180deg, #000000 0.00% 33.33%, #ffffff 33.33% 66.67%, #ff0000 66.67% 100.00%)',
  )
})

test.each([
  ['usa', 'United States'],
  ['  Österreich ', 'Austria'],
  ['Osterreich', 'Austria'],
  ['austria', 'Austria'],
  ['', undefined],
  ['Atlantis', undefined],
])('%o means %s', (text, name) => {
  const countries = [
    { name: 'United States', aliases: ['usa'] },
    { name: 'Austria', aliases: ['osterreich'] },
  ]
  expect(matchRegion(countries, text)?.name).toBe(name)
})

test('a nine that becomes an eighteen tells what it leaves', () => {
  const nine = (eighteensWith: string[], rounds: number) => {
    const usage = { eighteensWith, rounds, records: 0, events: 2, builds: 0 }
    const course = { ...newCourseCard.course, name: 'North', nineUsage: usage }
    return nineConversionTexts({ course, club: null })
  }
  expect(nine(['South'], 1)[1]).toBe(
    "It can't be paired with that nine into a new 18. What was played on its 18s with it (1 round, 2 tournaments or challenges) stays as it was.",
  )
  expect(nine([], 0)).toHaveLength(2)
})

test('a number may have a decimal comma, but no thousands', () => {
  expect(['71,4', '71.4', '71,', '5,280', 'x', ''].map(parseCardNumber)).toEqual([
    71.4,
    71.4,
    71,
    null,
    null,
    null,
  ])
})
