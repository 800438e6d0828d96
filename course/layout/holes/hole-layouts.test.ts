import { expect, test } from 'vitest'
import { makeCanvasUnprojector } from '../../geometry/canvas-projection'
import type { Point } from '../../geometry/point'
import type { HoleElementMove } from '../../sources/golf/hole-element-move'
import type { HoleLayout } from '../layout-document'
import { type CourseCard, cardFromVector, normalizeCard, normalizeTeeName } from './course-card'
import { holeAnchorIndex } from './hole-anchors'
import { applyHoleElementMoves } from './hole-element-moves'
import { buildHoleLayouts } from './hole-layouts'
import { distanceToLineEnd, teeYardage } from './tee-yardage'

type TeeRow = [name: string, ratingMen: number | null, ratingWomen: number | null]

function card(tees: TeeRow[], ...holes: [tee: string, yardage: number][][]): CourseCard {
  return {
    tees: tees.map(([name, ratingMen, ratingWomen]) => ({
      ...{ name, ratingMen, ratingWomen },
      ...{ colorHex: null, slopeMen: null, slopeWomen: null },
    })),
    holes: holes.map((yardages, index) => ({
      number: index + 1,
      par: 4,
      handicapIndexMen: null,
      handicapIndexWomen: null,
      yardages: yardages.map(([tee, yardage]) => ({ tee, yardage })),
    })),
  }
}

test.each([
  ['BLUE/WHITE', 'Blue/White'],
  ['RED (FORWARD)', 'Red (Forward)'],
  ['TEE 1', 'Tee 1'],
  ['Championship', 'Championship'],
  ['123', '123'],
])('the tee name %s becomes %s', (name, normal) => expect(normalizeTeeName(name)).toBe(normal))

test('tees of the same length merge, and the one that stays takes over the ratings', () => {
  const { tees, holes } = normalizeCard(
    card(
      [
        ['Blue', 71, null],
        ['Members', 70, 74],
        ['Spare', null, null],
        ['Other', null, null],
      ],
      [
        ['Blue', 400],
        ['Members', 400],
      ],
    ),
  )
  expect(tees.map(tee => [tee.name, tee.ratingMen, tee.ratingWomen])).toEqual([
    ['Blue', 71, 74],
    ['Spare', null, null],
    ['Other', null, null],
  ])
  expect(holes[0]!.yardages).toEqual([{ tee: 'Blue', yardage: 400 }])
})

test('a tee listed once for men and once for women keeps its yardages', () => {
  const twice = card(
    [
      ['RED', 68, null],
      ['Red', null, 72],
    ],
    [
      ['RED', 340],
      ['Red', 340],
    ],
    [['RED', 150]],
  )
  const { tees, holes } = normalizeCard(twice)
  expect(tees).toMatchObject([{ name: 'Red', ratingMen: 68, ratingWomen: 72 }])
  expect(holes.map(hole => hole.yardages)).toEqual([
    [{ tee: 'Red', yardage: 340 }],
    [{ tee: 'Red', yardage: 150 }],
  ])
  expect(twice.holes[0]!.yardages).toHaveLength(2)
})

test('a vector course is furnished against the card measured from it', () => {
  const shapes = (...texts: string[]) => ({ Shapes: { Shape: texts.map(Points => ({ Points })) } })
  const vectorHole = (...tees: string[]) => ({
    Green: shapes('-15 -15,15 -15,15 15,-15 15'),
    Teeboxcenter: shapes(...tees),
  })
  const course = { Holes: { Hole: [vectorHole('0 400', '0 300'), vectorHole('0 200')] } }
  const project = (lon: number, lat: number): Point => [lon, lat]
  const measured = cardFromVector(course, project)
  const built = buildHoleLayouts(course, project, measured)
  expect(built.teeBoxes.map(tee => tee.teeId)).toEqual(['Tee 1', 'Tee 2'])
  expect(built.holes[0]!.yardages[0]).toEqual({
    teeId: 'Tee 1',
    yardage: 437,
    scorecardYardage: 437,
  })
  expect(built.holeLayouts[1]).toMatchObject({
    holeNumber: 2,
    par: 4,
    handicapIndex: 2,
    teeBoxes: [{ id: 'tee-2-Tee 1', y: 200 }],
    aimPoint: { id: 'aim-2' },
  })
  expect(built.warnings).toEqual(['hole 2: 1 physical tees vs 2 pure carded tees — zipped 1'])

  const shortCard = { ...measured, holes: measured.holes.slice(1) }
  const skipped = buildHoleLayouts(course, project, shortCard)
  expect(skipped.holeLayouts).toHaveLength(1)
  expect(skipped.warnings[0]).toBe('hole 1: no scorecard entry — skipped')
})

const projection = { center: [-1.2, 52.3] as Point, canvasSizeMeters: 1000 }
const unproject = makeCanvasUnprojector(projection, 1000)

function move(key: string, x: number, rest: Partial<HoleElementMove> = {}): HoleElementMove {
  const [lon, lat] = unproject(x, 500)
  return { key, lon, lat, ...rest }
}

const layouts: HoleLayout[] = [7, 8].map(holeNumber => ({
  holeNumber,
  par: 5,
  handicapIndex: 3,
  teeBoxes: [
    { id: '', type: 'teeBox', x: 1, y: 1 },
    { id: `tee-${holeNumber}-Blue`, type: 'teeBox', x: 2, y: 2, label: 'Blue' },
  ],
  aimPoint: { id: 'a', type: 'aimPoint', x: 3, y: 3 },
  pins: [{ id: 'p', type: 'pin', x: 4, y: 4, pinDay: 'friday', pinPosition: 'back' }],
}))

test('moves reach the elements their keys name, and only those', () => {
  expect(applyHoleElementMoves(layouts, [], projection)).toBe(layouts)
  const [seven, eight, nineteen] = applyHoleElementMoves(
    layouts,
    [
      move('pin-19-new', 90, { added: { holeNumber: 19, kind: 'pin', label: '' } }),
      move('tee-7-White', 10),
      move('aim-7', 20, { removed: true, added: { holeNumber: 7, kind: 'aimPoint' } }),
      move('pin-7-friday', 30, { added: { holeNumber: 7, kind: 'pin' } }),
      move('tee-8-own', 40, { added: { holeNumber: 8, kind: 'teeBox', target: 'pin-8-friday' } }),
      move('drop', 50, { added: { holeNumber: 8, kind: 'dropZone' } }),
      move('tee-99-Nowhere', 60),
    ],
    projection,
    [8],
  )
  expect(seven!.teeBoxes.map(tee => Math.round(tee.x))).toEqual([10, 2])
  expect(seven!.aimPoint).toBeNull()
  expect(seven!.pins).toHaveLength(1)
  expect(seven!.pins[0]).toMatchObject({ id: 'p', pinPosition: 'back' })
  expect(seven!.pins[0]!.x).toBeCloseTo(30)

  expect(eight).toMatchObject({ par: 5, aimPoint: null, pins: [], dropZones: [{ id: 'drop' }] })
  expect(eight!.teeBoxes).toMatchObject([{ id: 'tee-8-own', target: 'pin-8-friday' }])
  expect(nineteen).toEqual({
    holeNumber: 19,
    teeBoxes: [],
    aimPoint: null,
    pins: [{ id: 'pin-19-new', type: 'pin', x: expect.closeTo(90), y: expect.closeTo(500) }],
  })
  expect(layouts[0]!.teeBoxes[0]!.x).toBe(1)
})

test('an element is found by its key and by its id', () => {
  const anchors = holeAnchorIndex(layouts)
  expect(anchors.get('tee-8-White')).toEqual({
    ...{ key: 'tee-8-White', kind: 'teeBox', label: null, holeNumber: 8, x: 1, y: 1 },
  })
  expect(anchors.get('pin-8-friday')).toMatchObject({ kind: 'pin', id: 'p' })
  expect(anchors.get('p')).toMatchObject({ holeNumber: 7 })
})

test('yardages follow the line of play, else the aim point, else the straight line', () => {
  const yards = (label: string, hole: Parameters<typeof teeYardage>[1]) =>
    teeYardage({ x: 0, y: 0, label }, hole)
  const pins = [
    { x: -10, y: 450 },
    { x: 10, y: 450 },
  ]
  const aimPoint = { x: 100, y: 300 }
  expect(yards('Blue', { pins, aimPoint })).toBe(543)
  expect(yards('Blue', { pins, aimPoint, par: 3 })).toBe(492)
  expect(yards('Par 3 Random', { pins, aimPoint })).toBe(492)
  expect(
    yards('Par 3', {
      pins,
      playLine: [
        [0, 0],
        [0, 440],
      ],
      par: 3,
    }),
  ).toBe(492)
  expect(yards('Blue', { aimPoint: { x: 0, y: 100 } })).toBe(109)
  expect(yards('Blue', {})).toBeUndefined()
  const bend: Point[] = [
    [0, 0],
    [100, 0],
    [100, 100],
  ]
  expect(distanceToLineEnd([50, 10], bend)).toBeCloseTo(150.99)
})
