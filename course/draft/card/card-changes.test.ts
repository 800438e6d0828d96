import fc from 'fast-check'
import { expect, test } from 'vitest'
import { backNineAddedField, cardDraftKey } from '../changes/card-draft-keys'
import type { CardChange, CardValue } from '../changes/draft-change'
import { cardChanges } from './card-changes'
import { cardDraftsFromChanges } from './card-drafts-from-changes'
import { type CardDraft, cardRowLabels, type StoredCard } from './card-rows'
import { holeYardageCounts } from './hole-yardage-counts'

const uuid = (kind: number, number: number) =>
  `${String(kind).padStart(8, '0')}-0000-4000-8000-${String(number).padStart(12, '0')}`
const courseId = uuid(9, 1)
const white = uuid(1, 1)
const combo = uuid(1, 2)

/** White has 300 yards on every hole; the other tee is a combination. */
const card = (holeCount: number): StoredCard => {
  const holes = Array.from({ length: holeCount }, (_, index) => ({
    id: uuid(2, index + 1),
    number: index + 1,
  }))
  return {
    course: { clubId: uuid(3, 1), isNine: holeCount === 9 },
    holes,
    tees: [
      { id: white, name: 'White', isCombo: false },
      { id: combo, name: 'Mixed', isCombo: true },
    ],
    yardages: holes.map(({ id, number }) => ({
      id: uuid(4, number),
      teeId: white,
      holeId: id,
      yardage: 300,
    })),
  }
}

type Cell = [table: string, rowId: string, field: string, value: CardValue, from?: CardValue]

function changesOf(cells: Cell[], { holes = 18, addedRows = [] as string[], removed = [''] }) {
  const editedCells = new Map<string, CardDraft>(
    cells.map(([table, rowId, field, value, from]) => [
      cardDraftKey({ table, rowId, field }),
      { table, rowId, field, value, ...(from !== undefined && { from }) },
    ]),
  )
  const removedTees = removed.filter(Boolean)
  const labels = cardRowLabels(card(holes), editedCells, addedRows)
  const { changes, unnamed } = cardChanges({ editedCells, addedRows, removedTees, labels })
  return { changes: changes.map(({ change }) => change), unnamed }
}

const noFigures = { handicap: null, parWomen: null, handicapWomen: null }

test('holes are added up to the last one that says something', () => {
  const { changes } = changesOf([['holes', 'newhole:20', 'par', 4]], {})
  expect(changes).toEqual([
    {
      op: 'addHoles',
      holes: [
        { number: 19, par: null, ...noFigures },
        { number: 20, par: 4, ...noFigures },
      ],
    },
  ])
})

test('a nine takes more holes only once it is made an eighteen', () => {
  const par: Cell = ['holes', 'newhole:12', 'par', 4]
  expect(changesOf([par], { holes: 9 }).changes).toEqual([])
  const { table, rowId, field } = backNineAddedField
  const [change] = changesOf([par, [table, rowId, field, true]], { holes: 9 }).changes
  expect(change).toMatchObject({ op: 'addHoles', convertNine: true })
  expect(change?.op === 'addHoles' && change.holes.map(({ number }) => number)).toEqual([
    10, 11, 12,
  ])
})

test('a club without a real name is not added, nor chosen', () => {
  const cells = (name: string): Cell[] => [
    ['clubs', 'new-club', 'name', name],
    ['courses', courseId, 'clubId', 'new-club', uuid(3, 1)],
  ]
  expect(changesOf(cells('A'), {}).changes).toEqual([])
  expect(changesOf(cells('Dunes'), {}).changes).toEqual([
    { op: 'addClub', name: 'Dunes', address: null, cityId: null },
  ])
  // The choice went back to the club that the course has, or to a third one.
  expect(changesOf(cells('Dunes').slice(0, 1), {}).changes).toEqual([])
  const third: Cell = ['courses', courseId, 'clubId', uuid(3, 2), uuid(3, 1)]
  expect(changesOf([cells('Dunes')[0]!, third], {}).changes).toMatchObject([{ field: 'clubId' }])
})

test('an added tee waits for its name; a combination has no yardages of its own', () => {
  const yards: Cell = ['hole_tees', `new:1/${uuid(2, 3)}`, 'yardage', 310]
  const addedRows = ['new:1']
  expect(changesOf([yards], { addedRows })).toEqual({ changes: [], unnamed: ['new:1'] })

  const named: Cell[] = [
    yards,
    ['tees', 'new:1', 'name', ' Blue '],
    ['tees', 'new:1', 'menCourseRating', 71.2],
  ]
  expect(changesOf(named, { addedRows }).changes).toEqual([
    {
      op: 'addTee',
      name: 'Blue',
      isCombo: false,
      yardages: { 3: 310 },
      ratings: { menCourseRating: 71.2 },
    },
  ])
  const combined: Cell[] = [
    ...named.slice(0, 2),
    ['tees', 'new:1', 'isCombo', true],
    ['hole_tees', `new:1/${uuid(2, 4)}`, 'playsFromTeeId', white],
  ]
  expect(changesOf(combined, { addedRows }).changes).toEqual([
    { op: 'addTee', name: 'Blue', isCombo: true, playsFrom: { 4: 'White' } },
  ])
})

test('blanks on an existing row clear its cell', () => {
  expect(changesOf([['courses', courseId, 'designer', '  ', 'A. Tesk']], {}).changes).toEqual([
    {
      op: 'field',
      table: 'courses',
      rowId: courseId,
      field: 'designer',
      value: null,
      from: 'A. Tesk',
    },
  ])
})

test('a name that was emptied stays as it is', () => {
  const emptied = (value: CardValue) =>
    ['courses', 'clubs', 'tees'].map((table): Cell => [table, courseId, 'name', value, 'Heath'])
  expect(changesOf([...emptied(null), ...emptied(' ')], {}).changes).toEqual([])
})

const cellValues = {
  holeRow: fc.integer({ min: 1, max: 22 }),
  yards: fc.option(fc.integer({ min: 0, max: 600 }), { nil: null }),
}

/** A hole can be there only because of a cell that says nothing, such as a yardage of 0. */
function withoutEmptyHoles(change: CardChange): CardChange[] {
  if (change.op !== 'addHoles') return [change]
  const holes = change.holes.filter(({ par, handicapWomen }) => par ?? handicapWomen)
  return holes.length > 0 ? [{ ...change, holes }] : []
}

test('a draft that is saved and loaded makes the same changes again', () => {
  const holeId = (number: number) => (number <= 18 ? uuid(2, number) : `newhole:${number}`)
  const cell: fc.Arbitrary<Cell> = fc.oneof(
    fc
      .tuple(
        cellValues.holeRow,
        fc.constantFrom('par', 'handicapWomen'),
        fc.integer({ min: 3, max: 5 }),
      )
      .map(
        ([hole, field, value]): Cell => [
          'holes',
          holeId(hole),
          field,
          value,
          hole <= 18 ? 4 : undefined,
        ],
      ),
    fc
      .tuple(
        fc.constantFrom('new:1/', 'new:2/', `newyd:${combo}/`),
        cellValues.holeRow,
        fc.constantFrom('yardage', 'par'),
        cellValues.yards,
      )
      .map(([tee, hole, field, value]): Cell => ['hole_tees', tee + holeId(hole), field, value]),
    fc
      .tuple(cellValues.holeRow, fc.constantFrom(white, combo, 'new:1'))
      .map(([hole, tee]): Cell => ['hole_tees', `new:2/${holeId(hole)}`, 'playsFromTeeId', tee]),
    fc.constantFrom<Cell>(
      ['tees', 'new:1', 'name', 'Blue'],
      ['tees', 'new:2', 'name', 'Blue'],
      ['tees', 'new:2', 'name', 'Green'],
      ['tees', 'new:2', 'isCombo', true],
      ['tees', white, 'name', '', 'White'],
      ['clubs', 'new-club', 'name', 'Dunes'],
      ['courses', courseId, 'clubId', 'new-club', uuid(3, 1)],
    ),
  )
  fc.assert(
    fc.property(
      fc.array(cell, { maxLength: 25 }),
      fc.subarray(['White', 'Mixed']),
      (cells, removed) => {
        const addedRows = ['new:1', 'new:2']
        const { changes } = changesOf(cells, { addedRows, removed })
        const loaded = cardDraftsFromChanges(changes, card(18), courseId)
        const labels = cardRowLabels(card(18), loaded.editedCells, loaded.addedRows)
        const again = cardChanges({ ...loaded, labels }).changes.map(({ change }) => change)
        expect(again.flatMap(withoutEmptyHoles)).toEqual(changes.flatMap(withoutEmptyHoles))
      },
    ),
    { numRuns: 500 },
  )
})

test.each([
  ['is what the course has', 4, []],
  ['is another', 5, [5]],
])(
  'a par typed before its hole was on the card holds over an older cell where it %s',
  (_, par, pars) => {
    const onCard = card(1)
    const holes = onCard.holes.map(hole => ({ ...hole, par: 4 }))
    const older: CardChange = {
      op: 'field',
      table: 'holes',
      rowId: holes[0]!.id,
      field: 'par',
      value: 3,
      from: 4,
    }
    const typed: CardChange = { op: 'addHoles', holes: [{ number: 1, ...noFigures, par }] }
    const { editedCells } = cardDraftsFromChanges([typed, older], { ...onCard, holes }, courseId)
    expect([...editedCells.values()].map(({ value }) => value)).toEqual(pars)
  },
)

test('yardages are counted as the draft leaves them', () => {
  const holes = [1, 2].map(number => ({ number, par: 4, yardages: 1 }))
  const counts = (...changes: CardChange[]) =>
    holeYardageCounts(holes, card(18), changes).map(({ number, par, yardages }) => [
      number,
      par,
      yardages,
    ])
  const cleared: CardChange = {
    op: 'field',
    table: 'hole_tees',
    rowId: uuid(4, 1),
    field: 'yardage',
    value: null,
    from: 300,
  }
  const blue: CardChange = {
    op: 'addTee',
    name: 'Blue',
    isCombo: false,
    yardages: { 1: 310, 3: 200 },
  }

  expect(counts({ op: 'removeTee', name: 'white' })).toEqual([
    [1, 4, 0],
    [2, 4, 0],
  ])
  expect(counts({ op: 'removeTee', name: 'white' }, cleared)).toEqual([
    [1, 4, 0],
    [2, 4, 0],
  ])
  expect(counts(cleared, blue)).toEqual([
    [1, 4, 1],
    [2, 4, 1],
  ])
  expect(counts({ op: 'addHoles', holes: [{ number: 3, par: 5, ...noFigures }] }, blue)).toEqual([
    [1, 4, 2],
    [2, 4, 1],
    [3, 5, 1],
  ])
})
