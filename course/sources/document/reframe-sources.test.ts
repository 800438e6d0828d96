import { expect, test } from 'vitest'
import type { Frame } from '../../geometry/frame'
import type { Ring } from '../../geometry/point'
import { libraryObjectTags } from '../map/placed-objects'
import type { PreparedSources } from './prepared-sources'
import { groundIdsOf, reframePreparedSources } from './reframe-sources'

const frame: Frame = {
  center: [-0.5, 51],
  canvasSize: 1000,
  outerCanvasSize: 2000,
  osmShiftMeters: { x: 1, y: 2 },
}

const sign = { objectType: 'bench', key: 'k', yawDeg: 0, scale: 1 }

const sources = {
  version: 1,
  context: {
    osmCtx: { clipBounds: { minX: 0 }, list: [{ clipBounds: {} }] },
    rocks: [{ x: 10, y: 20, heightM: 1 }],
  },
  units: [
    { id: 'pin', slot: 'osmGolf.pins', value: [10, 20] },
    { id: 'mast', slot: 'osmCtx.landmarks', value: { type: 'mast', point: [10, 20] } },
    {
      id: 'sign',
      slot: 'osmCtx.landmarks',
      value: { point: [10, 20], tags: libraryObjectTags(sign) },
    },
    { id: 'deck', slot: 'parkingTiers', value: { points: { $pts: 'deck' } } },
    {
      id: 'river',
      slot: 'osmCtx.waterwayLines',
      value: { points: { $pts: 'water' }, widthSamples: [[10, 20, 4]] },
    },
  ],
  pointLists: [
    {
      id: 'water',
      points: [[10, 20]],
      curve: { curveEnabled: true, bezierControls: [[], [[10, 20]]] },
      water: { stretches: [{ at: [10, 20], banks: [{ edge: 'reeds' }] }] },
    },
    { id: 'drawn', points: [[10, 20]], shape: { shapeId: 's', ring: 0, origin: 'player' } },
    { id: 'green', points: [[10, 20]], shape: { shapeId: 's', ring: 0, surveyed: true } },
    { id: 'deck', points: [[10, 20]] },
  ],
} as unknown as PreparedSources

test('a new alignment moves what came from the map, wherever its coordinates stand', () => {
  const to = { ...frame, osmShiftMeters: { x: 4, y: 0 } }
  const moved = reframePreparedSources(sources, frame, to, groundIdsOf(sources))

  const near = (x: number, y: number) => [expect.closeTo(x, 5), expect.closeTo(y, 5)]
  const there = near(13, 22)
  expect(moved.units.map(({ value }) => value)).toEqual([
    there,
    { type: 'mast', point: there },
    { point: [10, 20], tags: libraryObjectTags(sign) },
    { points: { $pts: 'deck' } },
    { points: { $pts: 'water' }, widthSamples: [[...there, 4]] },
  ])
  expect(moved.pointLists).toEqual([
    {
      id: 'water',
      points: [there],
      curve: { curveEnabled: true, bezierControls: [[], [there]] },
      water: { stretches: [{ at: there, banks: [{ edge: 'reeds' }] }] },
    },
    ...sources.pointLists.slice(1),
  ])
  expect(moved.context).toEqual({
    osmCtx: {
      clipBounds: { minX: -502, minY: -502, maxX: 1502, maxY: 1502 },
      list: [{ clipBounds: {} }],
    },
    rocks: [{ x: there[0], y: there[1], heightM: 1 }],
  })
})

test('an island stays in its surface, though only the surface knows its shape', () => {
  const square = (from: number, side: number): Ring => [
    [from, from],
    [from + side, from],
    [from + side, from + side],
    [from, from + side],
  ]
  const course: PreparedSources = {
    version: 1,
    context: {},
    units: [
      { id: 'f', slot: 'osmGolf.fairways', value: { $pts: 'surveyed' } },
      { id: 'm', slot: 'osmGolf.fairways', value: { $pts: 'mapped' } },
      { id: 'i', slot: 'osmGolf.islands.fairways', value: { $pts: 'in surveyed' } },
      { id: 'j', slot: 'osmGolf.islands.fairways', value: { $pts: 'in mapped' } },
    ],
    pointLists: [
      { id: 'surveyed', points: square(0, 90), shape: { shapeId: 's', ring: 0, surveyed: true } },
      { id: 'mapped', points: square(200, 90), shape: { shapeId: 'm', ring: 0 } },
      { id: 'in surveyed', points: square(30, 20) },
      { id: 'in mapped', points: square(230, 20) },
    ],
  }
  const to = { ...frame, osmShiftMeters: { x: 6, y: 2 } }
  const moved = reframePreparedSources(course, frame, to, groundIdsOf(course))
  const starts = moved.pointLists.map(({ points }) => Math.round(points[0]![0]))
  expect(starts).toEqual([0, 205, 30, 235])
})

test('a larger canvas moves everything by the same half', () => {
  const moved = reframePreparedSources(
    sources,
    frame,
    { ...frame, canvasSize: 1200 },
    groundIdsOf(sources),
  )
  for (const { points } of moved.pointLists) {
    expect(points[0]![0]).toBeCloseTo(110, 5)
    expect(points[0]![1]).toBeCloseTo(120, 5)
  }
  expect(reframePreparedSources(sources, frame, structuredClone(frame), groundIdsOf(sources))).toBe(
    sources,
  )
})
