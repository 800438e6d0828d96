import { expect, test } from 'vitest'
import { shapeRowNamer } from '../../../course/draft/list/shape-rows'
import type { PreparedSources } from '../../../course/sources/document/prepared-sources'
import type { HistoryChange } from '../../../server/types/course-history'
import { historyChangeWords, toldTogether } from './history-change-words'

const sources: PreparedSources = {
  version: 1,
  context: {},
  units: [
    { id: 'u1', slot: 'osmCtx.infrastructureLines', value: {} },
    { id: 'house', slot: 'osmCtx.houseRings', value: { ring: { $pts: 'walls' }, name: 'Barn' } },
    { id: 'named', slot: 'groundSettings', value: { key: 'shape.name', shape: 'walls' } },
    { id: 'i1', slot: 'osmGolf.islands.fairways', value: { $pts: 'isle' } },
  ],
  pointLists: [
    { id: 'list-1a2b', points: [], shape: { shapeId: 'g1', ring: 0 } },
    { id: 'isle', points: [], shape: { shapeId: 'f2', ring: 1 } },
  ],
}
const context = {
  namer: shapeRowNamer(),
  sources,
  rowLabels: {
    holeNumbers: new Map([['h3', 3]]),
    teeNames: new Map([['t1', 'Blue']]),
    yardageRows: new Map([['y', { teeId: 't1', holeId: 'h3' }]]),
    lookShown: { teeMarker: 'log' },
  },
}

const north = (lat: number) => ({
  type: 'Polygon',
  coordinates: [ring.map(([x, y]) => [x!, y! + lat])],
})
const ring = [
  [8, 49],
  [8.001, 49],
  [8, 49.001],
]

test.each<[string, Partial<HistoryChange>, string]>([
  [
    'holes',
    { field: 'par', targetId: 'h3', before: { value: 4 }, after: { value: 5 } },
    'Scorecard | Hole 3 | Par: 4 → 5',
  ],
  [
    'course.addHoles',
    { after: { holes: [{ number: 10 }, { number: 11 }] } },
    'Scorecard | Holes | Add holes 10–11 to the card',
  ],
  [
    'hole_tees',
    { field: 'yardage', targetId: 'y', before: 350, after: 360 },
    'Tees & yardages | Blue tee | Hole 3 yardage: 350 → 360',
  ],
  [
    'tees',
    { field: 'name', kind: 'add', before: null, after: 'Gold' },
    'Tees & yardages | Gold tee | Added',
  ],
  [
    'tees',
    { field: 'name', kind: 'remove', before: 'Gold', after: null },
    'Tees & yardages | Gold tee | Taken off the card',
  ],
  [
    'clubs',
    { kind: 'add', after: { name: 'New GC' }, subject: { fromName: 'Old GC' } },
    'Club | Club | Club: Old GC → New GC, a club of its own',
  ],
  [
    'courses',
    { field: 'clubId', before: 'a', after: '', subject: { fromName: 'Old GC' } },
    'Club | Club | Club: Old GC → (none)',
  ],
  [
    'clubs',
    { field: 'cityId', targetId: 'c', before: null, after: 'x', subject: { title: 'Heath GC' } },
    'Club | Heath GC | Club town: (none) → another town',
  ],
  [
    'course.look',
    { field: 'x', after: { field: 'teeMarker', value: 'pine' } },
    'Style | Tee marker | Log → Pine cone',
  ],
  [
    'course.look',
    { field: 'x', after: { field: 'teeMarker', value: 'log' } },
    'Style | Tee marker | Log',
  ],
  [
    'directory.hole_elements',
    {
      field: 'position',
      before: [8, 49],
      after: [8, 49.0001],
      subject: { key: 'pin-4-sunday', holeNumber: 4, elementKind: 'pin' },
    },
    'Hole layout | Hole 4 | Sunday pin: Moved 11.1 m north',
  ],
  [
    'directory.hole_elements',
    { kind: 'add', field: 'position', after: [8, 49], subject: { holeNumber: 4, label: 'White' } },
    'Hole layout | Hole 4 | A White tee: placed',
  ],
  [
    'directory.golf_shapes',
    {
      field: 'geometry',
      targetId: 'g1',
      before: north(0),
      after: north(0.0001),
      subject: { kind: 'green' },
    },
    'Green | Green 1a2b | Moved 11.1 m north',
  ],
  // What is left begins further north.
  [
    'directory.golf_shapes',
    {
      field: 'geometry',
      targetId: 'g1',
      before: { type: 'Polygon', coordinates: [[...ring, [7.999, 49.001]]] },
      after: { type: 'Polygon', coordinates: [[[8, 49.001], [7.999, 49.001], ring[0]]] },
      subject: { kind: 'green' },
    },
    'Green | Green 1a2b | Reshaped: 1 node removed',
  ],
  [
    'directory.golf_shapes',
    {
      field: 'deleted',
      targetId: 'gone',
      after: { value: false },
      subject: { title: 'The Coffin' },
    },
    'Other shapes | The Coffin | Put back',
  ],
  // Its island is still there.
  [
    'directory.golf_shapes',
    { field: 'deleted', targetId: 'f2', after: { value: true }, subject: { kind: 'fairway' } },
    'Fairway | Fairway f2 | Deleted',
  ],
  [
    'directory.feature_fields',
    {
      field: 'v/treeSpacingCm',
      targetId: 'f1',
      before: { kind: 'number', valueNumber: 700 },
      after: { kind: 'number', valueNumber: 500 },
    },
    'Other shapes | Shape f1 | Tree spacing: 7 m → 5 m',
  ],
  [
    'directory.feature_fields',
    { field: 'value', targetId: 'u1', before: { surface: 'wall' }, after: { surface: 'hedge' } },
    'Other shapes | Shape u1 | Fence type: Wall → Hedge',
  ],
  [
    'directory.feature_fields',
    { field: 'v/shape.name', targetId: 'named', after: 'The Heath House' },
    'Other shapes | Shape alls | Name: Barn → The Heath House',
  ],
  [
    'directory.tree_tiles',
    { field: 'treeArea', kind: 'setField', after: { op: 'size' } },
    'Trees | Tree areas | Tree area resized',
  ],
  [
    'directory.landmarks',
    {
      field: 'tags',
      after: { yawDeg: '44.6', scale: 1.234 },
      subject: { kind: 'customAsset', title: 'Bench' },
    },
    'Custom assets | Bench | Turned to 45°, Size 1.23×',
  ],
  [
    'directory.scenery_shapes',
    { field: 'yardsToBoundary', after: { value: { lotsMoved: 1, fencesTaken: 2 } } },
    'Other changes | Yards | 1 yard brought to the out-of-bounds line, 2 yard fences with it',
  ],
  [
    'course.parking_lots',
    { field: 'tierCount', before: 'a'.repeat(41), after: { x: 1 } },
    `Other changes | Parking lots | Tier count: ${'a'.repeat(40)}… → changed`,
  ],
])('a change of %s is told', (table, change, told) => {
  const whole = { id: 'c1', table, field: '', kind: 'setField', ...change }
  const { group, row, text } = historyChangeWords(whole, context)
  expect([group.label, row.title, text].join(' | ')).toBe(told)
})

test('a shape with a hole in it is moved once', () => {
  const change = { table: 'directory.golf_shapes', field: 'geometry', kind: 'setField' }
  const moved = { ...change, before: north(0), after: north(0.001) }
  const changes = [
    { ...moved, id: 'outside', targetId: 'g1' },
    { ...moved, id: 'other', targetId: 'g2' },
    { ...change, id: 'inside', targetId: 'g1', after: null },
  ]
  const told = toldTogether(changes)
  expect(told.map(together => together.map(({ id }) => id))).toEqual([
    ['outside', 'inside'],
    ['other'],
  ])
  expect(historyChangeWords(changes[0]!, context, told[0]).text).toBe('Moved 110.5 m north')
  const reverted = changes.map(one => ({ ...one, reverted: true }))
  expect(toldTogether([...changes, ...reverted])).toHaveLength(4)
})
