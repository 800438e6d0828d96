import { expect, test } from 'vitest'
import type { PreparedSources } from '../../sources/document/prepared-sources'
import { noRowLabels } from '../card/card-rows'
import type {
  DraftLine,
  LayerChange,
  RockEdit,
  SourceEdit,
  TreeEdit,
} from '../changes/draft-change'
import { pushMapBatch } from '../changes/map-history'
import {
  type DraftContent,
  emptyDraft,
  withMap,
  withSlot,
  withSurveyOffset,
} from '../content/draft-content'
import { createLineReader, mapEditsOf } from '../content/draft-lines'
import { areaEditsText, rockEditCounts, treeEditCounts } from '../plants/plant-edit-counts'
import { withoutLines, withoutMapSubjects } from '../undo/take-back'
import { describeMapEdits } from '../words/map-edit-words'
import { draftGroups, withoutItems } from './draft-groups'
import { shapeRowNamer } from './shape-rows'

const at = { lon: 1, lat: 50 }
const beside = { lon: 1.001, lat: 50 }
const size = { diameterM: 2, heightM: 1 }
const laid = { ...size, op: 'removeLaid', sourceRef: 'r', yawDeg: 0, ...at } as const
const rock = (place: typeof at) => ({ op: 'add', ref: 'new:rock:1', ...size, ...place }) as const
const traced = { op: 'removeTraced', source: 'osm', ...at } as const
const tree = (place: typeof at) => ({ op: 'add', ref: 'new:tree:1', tree: place }) as const
const none = { added: 0, moved: 0, changed: 0, deleted: 0 }

test.each<[string, RockEdit[], object]>([
  ['another in its place', [laid, rock(at)], { changed: 1 }],
  ['the same elsewhere', [laid, rock(beside)], { moved: 1 }],
  ['gone', [laid], { deleted: 1 }],
  [
    'resized, then moved',
    [laid, rock(at), { op: 'move', id: 'new:rock:1', ...beside }],
    { moved: 1 },
  ],
  [
    'stored, resized, then moved',
    [
      { op: 'size', id: 'r', ...size },
      { op: 'move', id: 'r', ...beside },
    ],
    { moved: 1 },
  ],
  ['changed, then deleted', [laid, rock(at), { op: 'remove', id: 'new:rock:1' }], { deleted: 1 }],
  ['placed, then deleted', [rock(at), { op: 'remove', id: 'new:rock:1' }], {}],
])('a rock that is %s counts as such', (_, edits, counts) => {
  expect(rockEditCounts(edits)).toEqual({ ...none, ...counts })
})

const square = (lon: number, side: number): [number, number][] => [
  [lon, 50],
  [lon + side, 50],
  [lon + side, 50 + side],
  [lon, 50 + side],
  [lon, 50],
]

test.each<[string, TreeEdit[], object]>([
  ['another in its place', [traced, tree(at)], { changed: 1 }],
  ['the same elsewhere', [traced, tree(beside)], { moved: 1 }],
  ['gone', [traced], { deleted: 1 }],
  ['planted, then deleted', [tree(at), { op: 'remove', id: 'new:tree:1' }], {}],
  [
    'moved, resized and deleted',
    [
      { op: 'move', id: '1:2:3:4', ...at },
      { op: 'size', id: '1:2:3:4', heightM: 9, crownM: null },
      { op: 'remove', id: '1:2:3:4' },
    ],
    { deleted: 1 },
  ],
  [
    'replaced by an area of trees',
    [
      tree({ lon: 1.00001, lat: 50.00001 }),
      { op: 'area', areaId: null, polygons: [[square(1, 0.00002)]], spacingM: 30, mix: null },
    ],
    { added: 1 },
  ],
])('a tree that is %s counts as such', (_, edits, counts) => {
  expect(treeEditCounts(edits)).toEqual({ ...none, ...counts })
})

test('areas of trees that are changed, deleted or renamed are told of, though no tree counts', () => {
  const edits: TreeEdit[] = [
    { op: 'area', areaId: 'a', spacingM: 9, mix: null },
    { op: 'area', areaId: null, ref: 'new:tree:1', spacingM: 9, mix: null },
    { op: 'area', areaId: 'new:tree:1', spacingM: 7, mix: null },
    { op: 'areaTitle', areaId: 'new:tree:1', title: 'Spinney' },
    { op: 'areaTitle', areaId: 'a', title: 'Copse' },
    { op: 'areaTitle', areaId: 'b', title: 'Grove' },
    { op: 'areaRemove', areaId: 'b' },
  ]
  expect(areaEditsText(edits)).toBe('1 area changed, 1 area deleted, 1 area renamed')
})

const ring = (x: number): [number, number][] => [
  [x, 0],
  [x + 5, 0],
  [x, 5],
]
const sources: PreparedSources = {
  version: 1,
  context: {},
  units: [{ id: 'u-green', slot: 'osmGolf.greens', value: { $pts: 'green' } }],
  pointLists: [{ id: 'green', points: ring(0) }],
}
const green: SourceEdit = { op: 'points', pointsId: 'green', points: ring(3) }
const water: LayerChange[] = [
  { op: 'water', waterId: 'w', field: 'hazardType', value: 'yellow', from: null },
  { op: 'waterStretch', waterId: 'w', at: [1, 2], edge: 'reeds' },
  { op: 'waterStretch', waterId: 'w', at: [1, 2], edge: 'sand' },
]
const ground: LayerChange[] = Array.from({ length: 7 }, (_, col) => ({
  op: 'groundBlock',
  row: 1,
  col: col % 7,
  terrainId: 't',
  deltasCm: [1],
  from: null,
}))

test('a draft is listed by step and thing, and each entry takes its own changes back', () => {
  const changes = [[green], water, [...ground, ground[0]!], [{ op: 'holeOrder', order: [2, 1] }]]
  const map = changes.reduce((map, batch) => pushMapBatch(map, batch as never), emptyDraft.map)
  const look = new Map([['grass', { value: 'bent', from: null }]])
  const content = withMap({ ...emptyDraft, look }, map)
  const listed = (draft: DraftContent) =>
    draftGroups(
      {
        lines: createLineReader()(draft, noRowLabels).lines,
        rowLabels: noRowLabels,
        editedCells: draft.editedCells,
        shapeChanges: describeMapEdits(sources, mapEditsOf(draft.map)),
      },
      shapeRowNamer(),
    )
  const told = (draft: DraftContent) =>
    listed(draft).flatMap(({ label, rows }) =>
      rows.flatMap(({ title, items }) => items.map(({ text }) => `${label} | ${title} | ${text}`)),
    )
  const all = [
    'Golf | A water body | Penalty area Yellow, edge at 1 node',
    'Hole layout | Hole order | Numbered in a new order',
    'Style | Grass | bent',
    'Green | Green reen | Moved 3 m east',
    'Made in the game | Ground reshaped in the game | Ground reshaped in the game: about 110 m²',
  ]
  expect(told(content)).toEqual(all)

  const items = listed(content).flatMap(({ rows }) => rows.flatMap(row => row.items))
  for (const [index, item] of items.entries()) {
    const rest = withoutItems(content, [item], sources)
    expect(told(rest)).toEqual(all.filter((_, other) => other !== index))
  }
  expect(told(withoutItems(content, items, sources))).toEqual([])
})

test('what is set for a drawn shape is taken back with it', () => {
  const setting = (unitId: string, shape: string): SourceEdit => {
    const value = { key: 'bunkers.lipCm', value: 20, shape }
    return { op: 'add', unitId, slot: 'groundSettings', value, pointLists: [] }
  }
  const edits: SourceEdit[] = [
    {
      op: 'add',
      unitId: 'drawn',
      slot: 'osmGolf.bunkers',
      value: { $pts: 'new' },
      pointLists: [{ id: 'new', points: ring(9) }],
    },
    setting('lip', 'new'),
    setting('lip of the green', 'green'),
  ]
  const map = withoutMapSubjects(pushMapBatch(emptyDraft.map, edits), sources, ['drawn'])
  expect(mapEditsOf(map)).toEqual([[edits[2]]])
})

test('shapes go along when an alignment is taken back; without a map, they alone can be', () => {
  const road: PreparedSources = {
    ...sources,
    units: [{ id: 'u-road', slot: 'osmCtx.roadLines', value: { points: { $pts: 'road' } } }],
    pointLists: [
      {
        id: 'road',
        points: ring(0),
        osmSource: { elementRef: 'way/1', memberRef: 'way/1', memberRole: 'whole' },
      },
    ],
  }
  const survey = { op: 'surveyOffset', offset: { x: 6, y: 0 }, from: null } as const
  const edit: SourceEdit = { op: 'points', pointsId: 'road', points: ring(9) }
  const aligned = withSurveyOffset(emptyDraft, survey, road)
  const content = withMap(aligned, pushMapBatch(aligned.map, [edit]))
  const itemsWith = (shapeChanges: [] | null) =>
    draftGroups(
      {
        lines: createLineReader()(content, noRowLabels).lines,
        rowLabels: noRowLabels,
        editedCells: content.editedCells,
        shapeChanges,
      },
      shapeRowNamer(),
    ).flatMap(({ rows }) => rows.flatMap(({ items }) => items))
  const { align, map } = withoutItems(content, itemsWith([]), road)
  expect(align.survey).toBeUndefined()
  expect(mapEditsOf(map)).toEqual([[{ ...edit, points: ring(3) }]])
  const withoutMap = withoutItems(content, itemsWith(null), null)
  expect(withoutMap.align.survey).toEqual(survey)
  expect(mapEditsOf(withoutMap.map)).toEqual([])
})

test('tees play to what they did once their new pin is taken back', () => {
  const place = { op: 'layoutAdd', holeNumber: 1, at } as const
  const pin = { ...place, kind: 'pin', ref: 'new:pin:1::1' } as const
  const tee = { ...place, kind: 'teeBox', label: 'Spot 2' } as const
  const target = { target: pin.ref, from: { target: 'pin-1-friday' } }
  const content = withSlot(emptyDraft, 'layout', [
    pin,
    { ...tee, target: pin.ref },
    { op: 'layoutRetag', key: 'tee-1-Spot 1', ...target },
  ])
  const { lines } = createLineReader()(content, noRowLabels)
  const draft = { lines, rowLabels: noRowLabels, editedCells: new Map(), shapeChanges: null }
  const items = draftGroups(draft, shapeRowNamer()).flatMap(({ rows }) =>
    rows.flatMap(row => row.items),
  )
  expect(withoutItems(content, [items[0]!], null).slots.layout).toEqual([tee])
  expect(withoutItems(content, items, null).slots.layout).toEqual([])
  // As for what the server refuses.
  expect(withoutLines(content, [lines[0]!], null).slots.layout).toEqual([tee])
})

test('a tee comes back without the one that was placed in its stead', () => {
  const place = { op: 'layoutAdd', kind: 'teeBox', label: 'Blue', at } as const
  const elsewhere = { ...place, holeNumber: 2 }
  const removal = { op: 'layoutRemove', key: 'tee-1-Blue' } as const
  const content = withSlot(emptyDraft, 'layout', [{ ...place, holeNumber: 1 }, elsewhere, removal])
  const removed = createLineReader()(content, noRowLabels).lines.find(
    ({ change }) => change === removal,
  )
  expect(withoutLines(content, [removed!], null).slots.layout).toEqual([elsewhere])
})

test('what belongs with other changes of the card cannot be taken back alone', () => {
  const lines: DraftLine[] = [
    { change: { op: 'addTee', name: 'Gold', isCombo: false }, origin: { part: 'card' } },
    { change: { op: 'removeTee', name: 'Red' }, origin: { part: 'card' } },
  ]
  const draft = { lines, rowLabels: noRowLabels, editedCells: new Map(), shapeChanges: null }
  const [group] = draftGroups(draft, shapeRowNamer())
  expect(group!.rows.map(({ items }) => items[0]!.without !== undefined)).toEqual([false, true])
})
