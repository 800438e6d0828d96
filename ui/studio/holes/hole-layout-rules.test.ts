import { expect, test } from 'vitest'
import type { HoleElement } from '../../../course/draft/card/hole-edits'
import { newYardageRef } from '../../../course/draft/changes/card-draft-keys'
import type { Point, Ring } from '../../../course/geometry/point'
import {
  greenDepthAndWidth,
  pinFrontAndSide,
  pinPositionOnGreen,
} from '../../../course/layout/holes/green-measures'
import { localMetreProjection } from '../../../course/layout/holes/hole-measures'
import type { LayoutHole } from '../../../server/types/directory-course'
import { nextHittingSpotLabel } from './hitting-spots'
import { createHoleReader, withCardEdits } from './laid-holes'
import { nextPinDay } from './pin-choices'
import { edgeScroll, indexDuringDrag, landingIndex, moveEntry, nearestRowSlot } from './row-drag'
import { yardageLines } from './yardage-lines'

//  tee ─────── aim ────── green, 30 m deep and 20 m wide
//   0          200        300…330
const green: Ring = [
  [300, -10],
  [330, -10],
  [330, 10],
  [300, 10],
]
const teeBoxes: Point[] = [[0, 0]]
const hole = { teeBoxes, aimPoint: [200, 0] as Point }

test('a green is measured as it is played', () => {
  const size = greenDepthAndWidth(hole, green)!
  expect([size.depth.yards, size.width.yards]).toEqual([33, 22])
  expect(size.width).toMatchObject({ from: [334, -10], to: [334, 10] })
  const { front, side } = pinFrontAndSide([312, 7], hole, green)!
  expect([front.yards, side.yards]).toEqual([13, 3])
  // From the level of the green's first corner, past the pin, to the nearer edge.
  expect(side).toMatchObject({ from: [312, -10], to: [312, 10] })
  expect(greenDepthAndWidth({ teeBoxes: [] }, green)).toBeNull()
})

test.each([
  ['the first third', [309, 0], hole, 'front'],
  ['exactly a third of the way', [310, 0], hole, 'middle'],
  ['the last third', [321, 0], hole, 'back'],
  ['past the green', [400, 0], hole, 'back'],
  ['a hole without tees', [301, 0], { teeBoxes: [] }, 'middle'],
] as const)('a pin in %s', (_, pin, played, position) => {
  expect(pinPositionOnGreen([...pin], played, [green])).toBe(position)
})

test('the next pin is cut for the first free day', () => {
  expect(nextPinDay([{ pinDay: 'thursday' }, { pinDay: 'saturday' }, {}])).toBe('friday')
  const all = ['sunday', 'friday', 'thursday', 'saturday'] as const
  expect(nextPinDay(all.map(pinDay => ({ pinDay })))).toBe('thursday')
})

const toMetres = ({ lon, lat }: { lon: number; lat: number }): Point => [lon, lat]
const element = (kind: HoleElement['kind'], lon: number): HoleElement => ({
  key: `${kind}${lon}`,
  kind,
  lon,
  lat: 0,
})
const [tee, aim, pin] = [element('teeBox', 0), element('aimPoint', 200), element('pin', 312)]

test.each([
  ['on a par 4', 4, [tee, aim, pin], null, null, ['aim', 'green']],
  ['on a par 3, which ignores the aim point', 3, [tee, aim, pin], null, null, ['green']],
  [
    'with a pin selected',
    3,
    [tee, pin],
    null,
    pin.key,
    ['depth', 'width', 'front', 'side', 'green'],
  ],
  [
    'while a pin is placed',
    4,
    [tee, aim],
    'pin',
    null,
    ['depth', 'width', 'front', 'side', 'aim', 'preview'],
  ],
  ['while an aim point is placed', 4, [tee, pin], 'aimPoint', null, ['green', 'preview']],
] as const)('distances %s', (_, par, elements, type, selectedKey, ids) => {
  const lines = yardageLines({
    hole: { holeNumber: 1, par, elements },
    greens: [green],
    toMetres,
    placing: type && { holeNumber: 1, type, label: null },
    cursor: type && { lon: 310, lat: 0 },
    selectedKey,
  })
  expect(lines.map(({ id }) => id)).toEqual(ids)
})

test('only holes that an edit touches are measured anew', () => {
  const stored = [1, 2].map(
    (holeNumber): LayoutHole => ({
      holeNumber,
      par: 3,
      cardYardages: {},
      elements: [
        { key: `tee-${holeNumber}`, kind: 'teeBox', lon: 0, lat: 0 },
        { key: `pin-${holeNumber}`, kind: 'pin', lon: 0, lat: 0.001 },
      ],
      yardages: [{ tee: 'White', yards: 150 }],
    }),
  )
  const read = createHoleReader(stored, localMetreProjection({ lon: 0, lat: 0 }))
  const edits = { moves: [], added: [], removed: [], renames: new Map() }
  const before = read([1, 2], edits)
  const after = read([1, 2], { ...edits, moves: [{ key: 'pin-2', lon: 0, lat: 0.002 }] })
  expect(after[0]).toBe(before[0])
  expect(after.map(({ yardages }) => yardages)).toEqual([
    [{ tee: 'White', yards: 150 }],
    [{ tee: 'White', yards: 242 }],
  ])
})

test('hitting spots are named on from the highest number', () => {
  const next = (...labels: string[]) => nextHittingSpotLabel(labels.map(label => ({ label })))
  expect(next()).toBe('Practice')
  expect(next('Practice Tee 2')).toBe('Practice')
  expect(next('Practice')).toBe('Practice Tee 2')
  expect(next('Practice', 'Practice Tee 5')).toBe('Practice Tee 6')
})

test('the rows between make way for a dragged one', () => {
  const places = (from: number, to: number | null) =>
    [0, 1, 2, 3].map(index => indexDuringDrag(index, { from, to }))
  expect(places(0, 2)).toEqual([2, 0, 1, 3])
  expect(places(3, 1)).toEqual([0, 2, 3, 1])
  expect(places(3, null)).toEqual([0, 1, 2, 3])
  expect(moveEntry(['a', 'b', 'c', 'd'], 0, 2)).toEqual(['b', 'c', 'a', 'd'])
})

test('a row lands where its top comes nearest, and nowhere off the list', () => {
  const rows = { from: 0, heights: [100, 20, 20], gap: 5, grab: 10 }
  expect([0, 14, 24, 90].map(y => nearestRowSlot(y, rows))).toEqual([0, 1, 1, 2])
  const list = { left: 0, right: 50, top: 200, bottom: 350 }
  expect(landingIndex(25, 374, list, rows)).toBe(2)
  expect(landingIndex(25, 375, list, rows)).toBeNull()
  expect(landingIndex(51, 300, list, rows)).toBeNull()
})

test('a list scrolls faster the nearer the pointer is to its edge', () => {
  expect([490, 450, 300, 110, 60].map(y => edgeScroll(y, 100, 500))).toEqual([12, 0, 0, -12, -14])
})

test('holes have the pars and yardages that the draft gives them on the card', () => {
  const stored = { par: 4, cardYardages: { White: 400, Red: 330 }, elements: [] }
  const edits = [
    { table: 'holes', rowId: 'h2', field: 'par', value: 5 },
    { table: 'hole_tees', rowId: 'y', field: 'yardage', value: 480 },
    { table: 'hole_tees', rowId: newYardageRef('t2', 'h2'), field: 'yardage', value: 350 },
    { table: 'hole_tees', rowId: 'y1', field: 'par', value: 3 },
  ] as const
  const holes = withCardEdits(
    [1, 2].map(holeNumber => ({ ...stored, holeNumber })),
    new Map(edits.map(edit => [edit.rowId, edit])),
    {
      holeNumbers: new Map([
        ['h1', 1],
        ['h2', 2],
      ]),
      teeNames: new Map([
        ['t1', 'White'],
        ['t2', 'Red'],
      ]),
      yardageRows: new Map([
        ['y', { teeId: 't1', holeId: 'h2' }],
        ['y1', { teeId: 't1', holeId: 'h1' }],
      ]),
    },
  )
  expect(holes).toEqual([
    { ...stored, holeNumber: 1 },
    { ...stored, holeNumber: 2, par: 5, cardYardages: { White: 480, Red: 350 } },
  ])
})
