import { expect, test } from 'vitest'
import type { MapBatchChange, TreeChange } from '../../../course/draft/draft-change'
import { emptyDraft } from '../../../course/draft/draft-content'
import { mapParts } from '../../../course/draft/edit-notes'
import { emptyMapHistory, type MapHistory, mapHistoryOf } from '../../../course/draft/map-history'
import { knownSettings, mapEditWords } from '../../../course/draft/undo-words'
import { libraryObjectTags } from '../../../course/sources/map/placed-objects'
import { newCourseDraft } from '../../draft/new-course-draft.fixture'
import { mapEdits } from './map-edits'

const at = { lon: 9, lat: 49 }
const addTree = (ref: string, species?: string): TreeChange => ({
  op: 'tree',
  edit: { op: 'add', ref, tree: { ...at, species } },
})

function testDraft(start: MapHistory = emptyMapHistory, submitted?: MapHistory) {
  const { store, operations, source } = newCourseDraft()
  if (submitted) {
    store.learn({ unread: [{ content: { ...emptyDraft, map: submitted }, since: 1 }] })
  }
  operations.setMap(start)
  const shown = { approved: { ground: 'parkland' }, shown: { ground: 'parkland' } }
  const { read } = source
  const edits = mapEdits(source, shown)
  return { store, source, edits, look: () => read().look, map: () => read().map }
}

test('undo and redo move along the history and stop at its ends', () => {
  const { store, edits, map } = testDraft(mapHistoryOf([[addTree('a')], [addTree('b')]]))
  const walk = [store.redo, store.undo, store.undo, store.undo, store.redo]
  const places = walk.map(step => {
    step(mapParts)
    return map().cursor
  })
  expect(places).toEqual([2, 1, 0, 0, 1])
  edits.apply([])
  expect(map().batches).toHaveLength(2)
  edits.applyLayer([addTree('c')])
  expect(map()).toEqual(mapHistoryOf([[addTree('a')], [addTree('c')]]))
})

test('no two new trees get the same reference, neither in one gesture nor on two machines', () => {
  const refs = [testDraft(), testDraft()].flatMap(({ edits }) => [
    edits.newRef('tree'),
    edits.newRef('tree'),
  ])
  expect(new Set(refs).size).toBe(4)
  for (const ref of refs) expect(ref).toMatch(/^new:tree:\d+$/)
})

test('what was just submitted is left alone until it goes by its new name', () => {
  const green = { unitId: 'green', pointLists: [{ id: 'outline', points: [] }] }
  const lip = { unitId: 'lip', pointLists: [] }
  const bench = libraryObjectTags({ objectType: 'bench', key: 'k', yawDeg: 0, scale: 1 })
  const submitted: MapBatchChange[] = [
    { op: 'add', slot: 'osmGolf.greens', value: { $pts: 'outline' }, ...green },
    { op: 'add', slot: 'osmGolf.tees', value: { $pts: 'retyped' }, unitId: 'tee', pointLists: [] },
    { op: 'unit', unitId: 'bench', value: { tags: bench } },
    { op: 'add', slot: 'groundSettings', value: {}, ...lip },
    addTree('new:tree:1'),
    { op: 'tree', edit: { op: 'move', id: '1:2:3:4', ...at } },
  ]
  const { edits, map } = testDraft(emptyMapHistory, mapHistoryOf([submitted]))
  const removeTree = (id: string): TreeChange => ({ op: 'tree', edit: { op: 'remove', id } })
  const refused: MapBatchChange[] = [
    { op: 'points', pointsId: 'outline', points: [] },
    { op: 'remove', unitId: 'green' },
    { op: 'points', pointsId: 'retyped', points: [] },
    { op: 'remove', unitId: 'bench' },
    removeTree('new:tree:1'),
    removeTree('1:2:3:4'),
  ]
  expect(refused.filter(change => edits.apply([change]))).toEqual([])
  // The course has been read, and its map is still being built.
  const { source } = testDraft()
  const whileBuilt = mapEdits(source, undefined, [
    { ...emptyDraft, map: mapHistoryOf([submitted]) },
  ])
  expect(refused.filter(change => whileBuilt.apply([change]))).toEqual([])
  expect(map()).toBe(emptyMapHistory)

  const behind = { ...green, unitId: 'next', pointLists: [], after: 'green' }
  const planted = addTree(edits.newRef('tree'))
  const taken: MapBatchChange[] = [
    { op: 'unit', unitId: 'lip', value: {} },
    { op: 'add', slot: 'osmGolf.greens', value: 'other', ...behind },
    planted,
  ]
  expect(taken.map(change => edits.apply([change]))).toEqual([true, true, true])
  expect(map().batches.at(-1)).toEqual([planted])
})

test('shapes wait for the map of a footprint that was just submitted', () => {
  const { source } = testDraft()
  const canvas = { op: 'canvas', ...{ centerLat: 49, centerLon: 9 } } as const
  const terrain = [{ ...canvas, innerMeters: 1000, outerMeters: 2000 }]
  const submitted = { ...emptyDraft, slots: { ...emptyDraft.slots, terrain } }
  const { apply } = mapEdits(source, undefined, [submitted])
  expect(apply([{ op: 'points', pointsId: 'green', points: [] }])).toBe(false)
  expect(apply([addTree('a')])).toBe(true)
})

test('a look set back to what the course shows leaves the draft', () => {
  const { edits, look } = testDraft()
  edits.setLook({ ground: 'desert', treeMix: 'mix:' })
  expect([...look()]).toEqual([
    ['ground', { value: 'desert', from: 'parkland' }],
    ['treeMix', { value: 'mix:', from: null }],
  ])
  edits.setLook({ ground: 'parkland' })
  expect([...look().keys()]).toEqual(['treeMix'])
  edits.setLook({ treeMix: '' })
  expect(look().size).toBe(0)
})

test('a look that was just submitted can be set back before the course is read again', () => {
  const { store, edits, look } = testDraft()
  const submitted = new Map([['ground', { value: 'desert', from: 'parkland' }]])
  store.learn({ unread: [{ content: { ...emptyDraft, look: submitted }, since: 1 }] })
  edits.setLook({ ground: 'parkland' })
  expect([...look()]).toEqual([['ground', { value: 'parkland', from: 'desert' }]])
  edits.setLook({ ground: 'desert' })
  expect(look().size).toBe(0)
})

const remove = (unitId: string): MapBatchChange => ({ op: 'remove', unitId })
const setting = (unitId: string, key: string, shape?: string): MapBatchChange => ({
  op: 'add',
  unitId,
  slot: 'groundSettings',
  value: { key, value: 'any', ...(shape && { shape }) },
  pointLists: [],
})
const removeTraced: TreeChange = { op: 'tree', edit: { op: 'removeTraced', source: '', ...at } }

test.each<[string, MapBatchChange[]]>([
  ['deleting shapes', [remove('a'), remove('b')]],
  ['moving a tree', [addTree('a'), removeTraced]],
  ["changing a tree's type", [addTree('a', 'oak'), removeTraced]],
  ['adding a tree', [addTree('a')]],
  ['reordering the holes', [{ op: 'holeOrder', order: [2, 1] }]],
  [
    'your edit in the game',
    [{ op: 'groundBlock', row: 1, col: 1, terrainId: 't', deltasCm: [], from: null }],
  ],
  ['renaming a shape', [setting('name', 'shape.name', 'green')]],
  [
    "changing a shape's settings",
    [setting('style', 'bunkers.style', 'bunker'), remove('lip of the bunker')],
  ],
  ['changing a course setting', [setting('every', 'bunkers.style')]],
  ['deleting a shape', [remove('bunker'), remove('lip of the bunker')]],
])('a step back is about %s', (words, batch) => {
  const earlier = [setting('lip of the bunker', 'bunkers.lipCm', 'bunker')]
  expect(mapEditWords(batch, knownSettings(undefined, [earlier, batch]))).toBe(words)
})
