import { expect, test } from 'vitest'
import { cardRowLabels } from '../card/card-rows'
import type {
  CanvasChange,
  DraftChange,
  LayoutMove,
  RockEdit,
  TreeEdit,
} from '../changes/draft-change'
import { pushMapBatch } from '../changes/map-history'
import { noNotes, noteEdit, redoStep, undoStep } from '../undo/edit-notes'
import {
  type DraftContent,
  draftedHoleOrder,
  emptyDraft,
  withCardCell,
  withLook,
  withMap,
  withSlot,
} from './draft-content'
import { countLines, createLineReader, draftBlockers } from './draft-lines'
import { unbuiltFootprint } from './footprint-blocker'

const read = createLineReader()
const linesOf = (content: DraftContent) =>
  read(content, cardRowLabels(null, content.editedCells, content.addedRows)).lines

const cell = { table: 'holes', rowId: 'h', field: 'par' }

test('a cell that is as the server has it is no change', () => {
  const drafted = withCardCell(new Map(), { ...cell, value: 5 }, 4)
  expect(drafted.size).toBe(1)
  expect(withCardCell(drafted, { ...cell, value: 5 }, 4)).toBe(drafted)
  expect(withCardCell(drafted, { ...cell, value: 4 }, 4).size).toBe(0)
  expect(withCardCell(drafted, { ...cell, value: '' }, '').size).toBe(0)
  expect(withCardCell(drafted, { ...cell, value: '' }, 4).get('holes:h:par')?.value).toBeNull()
})

test('a cell that was typed before the card had it stays an edit, as it may be submitted elsewhere', () => {
  const typed = withCardCell(new Map(), { ...cell, value: 3 })
  expect(withCardCell(typed, { ...cell, value: 4 }, 4).get('holes:h:par')?.value).toBe(4)
  expect(withCardCell(typed, { ...cell, value: null }).size).toBe(0)
})

test('a look is compared with what it was before its first change', () => {
  const first = withLook(emptyDraft, [['grass', { value: 'bent', from: 'rye' }]])
  const second = withLook(first, [['grass', { value: 'fescue', from: 'bent' }]])
  expect(second.look.get('grass')).toEqual({ value: 'fescue', from: 'rye' })
  expect(withLook(second, [['grass', { value: 'rye', from: 'x' }]]).look.size).toBe(0)
})

test('undoing a footprint takes its blocker along', () => {
  const place = {
    centerLat: 49,
    centerLon: 9,
    innerMeters: 900,
    outerMeters: 2400,
    widthMeters: 900,
    lengthMeters: 900,
  }
  const footprint: CanvasChange = { op: 'canvas', ...place, from: { ...place, centerLon: 8 } }
  const blockersOf = (content: DraftContent) => draftBlockers(content, 0, null, true, new Map())
  const moved = withSlot(emptyDraft, 'terrain', [footprint])
  expect(withSlot(moved, 'terrain', [{ ...footprint }])).toBe(moved)
  expect(blockersOf(moved)).toEqual([unbuiltFootprint.launcher])
  const notes = noteEdit(noNotes, 0, emptyDraft, moved)
  const undone = undoStep({ content: moved, notes }, ['terrain'])
  expect([undone.content.slots.terrain, blockersOf(undone.content)]).toEqual([[], []])
  expect(redoStep(undone, ['terrain']).content.slots.terrain).toEqual([footprint])
  expect(undoStep({ content: emptyDraft, notes: noNotes }, ['terrain']).content).toBe(emptyDraft)
})

test('a new hole order is listed once, after the changes of the layout', () => {
  const move: LayoutMove = {
    op: 'layoutMove',
    key: 'aim-1',
    kind: 'aimPoint',
    holeNumber: 1,
    to: { lon: 1, lat: 1 },
  }
  const order = (...numbers: number[]): DraftChange => ({ op: 'holeOrder', order: numbers })
  const push = (content: DraftContent, ...numbers: number[]) =>
    withMap(content, pushMapBatch(content.map, [order(...numbers) as never]))
  const reordered = withSlot(push(emptyDraft, 2, 1), 'layout', [move])
  expect(linesOf(reordered).map(({ change }) => change)).toEqual([move, order(2, 1)])
  // The page of the layout knows nothing of it, and writes its own changes again.
  expect(withSlot(reordered, 'layout', [move])).toBe(reordered)
  expect(draftedHoleOrder(push(reordered, 1, 2))).toBeNull()
})

const tree = (edit: TreeEdit): DraftChange => ({ op: 'tree', edit })
const rock = (edit: RockEdit): DraftChange => ({ op: 'rock', edit })
const at = { lon: 1, lat: 1 }
const planted = tree({ op: 'add', ref: 'new:1', tree: at })
const felled = tree({ op: 'removeTraced', source: 'osm', ...at })
const spacing = (spacingM: number) => tree({ op: 'area', areaId: 'a', spacingM, mix: null })
const ground = (row: number) => ({ op: 'groundBlock', row }) as DraftChange

test.each<[string, DraftChange[], number]>([
  ['a tree planted, moved and sized', [planted, tree({ op: 'move', id: 'new:1', ...at })], 1],
  ['a tree planted and taken out', [planted, tree({ op: 'remove', id: 'new:1' })], 0],
  ['trees replaced by new ones', [felled, planted], 1],
  ['a spacing on its way through a slider', [spacing(7), spacing(8), spacing(9)], 1],
  ['trees felled', [planted, felled], 2],
  [
    'a rock and a tree of one name',
    [rock({ op: 'remove', id: 'a' }), tree({ op: 'remove', id: 'a' })],
    2,
  ],
  ['ground reshaped in many blocks', [ground(1), ground(2), felled, ground(3), planted], 2],
])('%s', (_, changes, count) => {
  const lines = changes.map(change => ({ change, origin: { part: 'layers' as const } }))
  expect(countLines(lines)).toBe(count)
})
