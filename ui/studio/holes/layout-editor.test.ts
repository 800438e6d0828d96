import { expect, test } from 'vitest'
import type { HoleElement } from '../../../course/draft/card/hole-edits'
import type { DraftChange } from '../../../course/draft/changes/draft-change'
import { batchesInForce, pushMapBatch } from '../../../course/draft/changes/map-history'
import { isHoleOrder } from '../../../course/draft/content/draft-content'
import { compactChanges } from '../../../course/draft/submit/compact-changes'
import { newCourseDraft } from '../../draft/new-course-draft.fixture'
import { createLayoutEditor } from './layout-editor'

const at = (lon: number) => ({ lon, lat: 0 })
const pin = {
  element: { key: 'pin-1-friday', kind: 'pin', ...at(1), pinDay: 'friday' } as HoleElement,
  holeNumber: 1,
}
const spot = { element: { key: 'tee-1', kind: 'teeBox', ...at(0) } as HoleElement, holeNumber: 1 }

/** The step of the layout as it opens on a draft with these changes. */
function open(changes: DraftChange[] = []) {
  const { operations, source, openUndo } = newCourseDraft()
  const order = changes.find(change => change.op === 'holeOrder')
  operations.putSlot('layout', changes)
  if (order) operations.setHoleOrder(order.order)
  const draft = {
    get changes() {
      return source.read().slot('layout')
    },
    /** How often the holes were given an order. */
    get orders() {
      return batchesInForce(source.read().map).flat().filter(isHoleOrder).length
    },
  }
  const editor = createLayoutEditor({
    changes: () => draft.changes,
    edit: next => operations.setSlot('layout', next),
    stored: key => [pin, spot].find(({ element }) => element.key === key),
  })
  const ops = () => draft.changes.map(({ op }) => op)
  const history = openUndo(['layout', 'holeOrder'])
  return { draft, editor: { ...editor, ...history }, ops, operations }
}

test('an edit leaves every change alone that it is not about', () => {
  const unknown = { op: 'layoutPaint', key: 'x' } as unknown as DraftChange
  const unlisted: DraftChange = {
    op: 'layoutMove',
    key: 'gone',
    kind: 'pin',
    holeNumber: 9,
    to: at(9),
  }
  const order: DraftChange = { op: 'holeOrder', order: [2, 1] }
  const { draft, editor, ops } = open([unknown, unlisted, order])
  editor.edits()
  expect(draft.changes).toEqual([unknown, unlisted, order])
  editor.add({ kind: 'teeBox', holeNumber: 1, label: 'Blue', at: at(3) })
  editor.move(pin.element.key, at(5))
  expect(ops()).toEqual(['layoutAdd', 'layoutPaint', 'layoutMove', 'layoutMove', 'holeOrder'])
  expect(draft.changes).toEqual(expect.arrayContaining([unknown, unlisted]))
})

test('undo goes back edit by edit, also through those of an earlier visit', () => {
  const { editor, ops } = open([
    { op: 'layoutAdd', holeNumber: 1, kind: 'aimPoint', at: at(1) },
    { op: 'layoutRemove', key: 'tee-1' },
  ])
  editor.move(pin.element.key, at(5))
  editor.move(pin.element.key, at(5))
  editor.undo()
  expect(ops()).toEqual(['layoutAdd', 'layoutRemove'])
  editor.undo()
  expect(ops()).toEqual(['layoutAdd'])
  editor.redo()
  editor.redo()
  expect(ops()).toEqual(['layoutAdd', 'layoutRemove', 'layoutMove'])
  expect(editor.canRedo()).toBe(false)
  for (let step = 0; step < 3; step++) editor.undo()
  expect([ops(), editor.canUndo()]).toEqual([[], false])
})

test('after a reload, undo brings a tee back without the one that was placed in its stead', () => {
  const { editor, ops } = open([
    { op: 'layoutAdd', holeNumber: 1, kind: 'teeBox', label: 'Blue', at: at(1) },
    { op: 'layoutAdd', holeNumber: 2, kind: 'teeBox', label: 'Blue', at: at(2) },
    { op: 'layoutRemove', key: 'tee-1-Blue' },
  ])
  editor.undo()
  expect(ops()).toEqual(['layoutAdd'])
  editor.redo()
  expect(ops()).toEqual(['layoutAdd', 'layoutAdd', 'layoutRemove'])
})

test('a new order of the holes is taken back in its turn', () => {
  const { draft, editor, ops, operations } = open()
  editor.move(pin.element.key, at(5))
  operations.setHoleOrder([1, 2])
  editor.move(pin.element.key, at(6))
  editor.undo()
  expect([draft.orders, ops()]).toEqual([1, ['layoutMove']])
  editor.undo()
  expect([draft.orders, ops()]).toEqual([0, ['layoutMove']])
  editor.redo()
  expect(draft.orders).toBe(1)
  // Something else was done to the map since: it is not this step's to undo.
  operations.setMap(map => pushMapBatch(map, [{ op: 'remove', unitId: 'green' }]))
  editor.undo()
  expect(ops()).toEqual([])
})

test('what is said of a pin in turn becomes one change', () => {
  const { draft, editor } = open([
    {
      op: 'layoutMove',
      key: pin.element.key,
      kind: 'pin',
      holeNumber: 1,
      to: at(5),
      retag: { pinPosition: 'front' },
    },
  ])
  editor.retag(pin.element.key, { pinDay: 'sunday' })
  editor.retag(pin.element.key, { pinPosition: 'back' })
  expect(draft.changes).toEqual([
    { op: 'layoutMove', key: 'pin-1-friday', kind: 'pin', holeNumber: 1, to: at(5) },
    {
      op: 'layoutRetag',
      key: pin.element.key,
      pinDay: 'sunday',
      pinPosition: 'back',
      from: { pinDay: 'friday', pinPosition: null },
    },
  ])
  editor.retag(pin.element.key, { pinDay: 'friday', pinPosition: null })
  expect(draft.changes).toMatchObject([{ op: 'layoutMove' }])
})

test('a new pin leaves the one alone that had its day before', () => {
  const { draft, editor } = open()
  editor.move(pin.element.key, at(5))
  editor.retag(pin.element.key, { pinDay: 'sunday' })
  editor.add({ kind: 'pin', holeNumber: 1, at: at(2), pinDay: 'friday' })
  expect(compactChanges(draft.changes).map(({ change }) => change)).toEqual([
    expect.objectContaining({ op: 'layoutAdd', at: at(2), pinDay: 'friday' }),
    expect.objectContaining({ op: 'layoutAdd', at: at(5), pinDay: 'sunday' }),
  ])
  editor.undo()
  expect(editor.edits().added).toEqual([])
})

test('a new element keeps its key while it is moved, and others come and go', () => {
  const { draft, editor } = open([{ op: 'layoutAdd', holeNumber: 1, kind: 'pin', at: at(1) }])
  const key = editor.add({ kind: 'pin', holeNumber: 1, at: at(2) })
  const [first] = editor.edits().added
  editor.move(key, at(7))
  editor.retag(key, { pinDay: 'sunday' })
  editor.remove(first!.element.key)
  expect(editor.edits().added.map(({ element }) => element)).toMatchObject([
    { key, lon: 7, pinDay: 'sunday' },
  ])
  expect(draft.changes).toHaveLength(1)
})

test('a target that is removed is named by no hitting spot', () => {
  const { draft, editor, ops } = open()
  const target = editor.add({ kind: 'pin', holeNumber: 1, at: at(2), keepsKey: true })
  const tee = editor.add({ kind: 'teeBox', holeNumber: 1, label: 'Practice', at: at(3) })
  editor.retag(tee, { target })
  editor.retag('tee-1', { target })
  expect(draft.changes[0]).toMatchObject({ ref: target })
  editor.remove(target, [tee, 'tee-1'])
  expect(draft.changes).toEqual([expect.not.objectContaining({ target: expect.anything() })])
  editor.undo()
  expect(ops()).toEqual(['layoutAdd', 'layoutAdd', 'layoutRetag'])
})

test('a change without a name is not taken for one that has its own', () => {
  const target: DraftChange = { op: 'layoutAdd', holeNumber: 1, kind: 'pin', at: at(1) }
  const named: DraftChange = { ...target, at: at(2), ref: 'new:pin:1::1' }
  const { editor } = open([target, named])
  const keys = editor.edits().added.map(({ element }) => element.key)
  expect(keys).toEqual([expect.stringMatching(/^new:pin:1::\d+$/), 'new:pin:1::1'])
  const others = [1, 2].map(() => editor.add({ kind: 'pin', holeNumber: 1, at: at(3) }))
  expect(new Set([...keys, ...others]).size).toBe(4)
})
