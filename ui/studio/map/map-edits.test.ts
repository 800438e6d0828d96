import { expect, test } from 'vitest'
import type { MapBatchChange, TreeChange } from '../../../course/draft/changes/draft-change'
import {
  emptyMapHistory,
  type MapHistory,
  mapHistoryOf,
} from '../../../course/draft/changes/map-history'
import { emptyDraft } from '../../../course/draft/content/draft-content'
import { mapParts } from '../../../course/draft/undo/edit-notes'
import { knownSettings, mapEditWords } from '../../../course/draft/undo/undo-words'
import { newCourseDraft } from '../../draft/new-course-draft.fixture'
import { mapEdits } from './map-edits'

const at = { lon: 9, lat: 49 }
const addTree = (ref: string, species?: string): TreeChange => ({
  op: 'tree',
  edit: { op: 'add', ref, tree: { ...at, species } },
})

function testDraft(start: MapHistory = emptyMapHistory) {
  const { store, operations, source } = newCourseDraft()
  operations.setMap(start)
  const shown = { approved: { ground: 'parkland' }, shown: { ground: 'parkland' } }
  const { read } = source
  const edits = mapEdits(source, shown)
  return { store, edits, look: () => read().look, map: () => read().map }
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
  store.patch({ unreadSubmits: [{ content: { ...emptyDraft, look: submitted }, since: 1 }] })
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
  [
    'moving or reshaping a shape',
    [{ op: 'points', pointsId: 'tee', points: [] }, remove('opening under the tee')],
  ],
])('a step back is about %s', (words, batch) => {
  const earlier = [setting('lip of the bunker', 'bunkers.lipCm', 'bunker')]
  const settings = knownSettings(undefined, [earlier, batch])
  expect(mapEditWords(batch, settings, new Map([['opening under the tee', true]]))).toBe(words)
})
