/*
 * Runs chains of actions through the real reducer and checks the state that comes out: undo and
 * redo, locked shapes, a document replaced by the host, layer order, node deletion and overlays.
 * Each test builds its own editor, but within a test the steps share one, so a later check depends
 * on every action before it.
 */
import { describe, expect, test } from 'vitest'
import type { Point } from '../../course/geometry/point'
import type { EditorAction } from './editor-state'
import { editorWith, layer, shape, square } from './shapes.fixture'

/**
 * The two moves add up, so `move('a', 5)` takes x from 0 to 10. Between the drag's start and end
 * they make one undo step.
 */
const move = (featureId: string, deltaX: number): EditorAction[] => [
  { type: 'START_DRAG', target: { type: 'features', ids: [featureId] } },
  { type: 'MOVE_FEATURES', featureIds: [featureId], deltaX, deltaY: 0 },
  { type: 'MOVE_FEATURES', featureIds: [featureId], deltaX, deltaY: 0 },
  { type: 'END_DRAG' },
]
const undo: EditorAction = { type: 'UNDO' }
const redo: EditorAction = { type: 'REDO' }
const rename = (name: string): EditorAction => ({
  type: 'UPDATE_FEATURE',
  featureId: 'a',
  updates: { name },
})

describe('undo', () => {
  test('takes back a whole drag, and redo returns to what there was', () => {
    const editor = editorWith([shape('a')]).do(...move('a', 5))
    expect(editor.shape('a').points[0]).toEqual([10, 0])
    editor.do(undo)
    expect(editor.shape('a').points[0]).toEqual([0, 0])
    editor.do(redo)
    expect(editor.shape('a').points[0]).toEqual([10, 0])
  })

  test('a move by numbers is a step of its own, also after an undo', () => {
    const byNumbers = (deltaX: number): EditorAction => ({
      type: 'MOVE_FEATURES',
      featureIds: ['a'],
      deltaX,
      deltaY: 0,
    })
    const editor = editorWith([shape('a')]).do(rename('b'), byNumbers(3), undo)
    // Only the move is taken back; the rename before it has a step of its own and stays.
    expect(editor.shape('a')).toMatchObject({ name: 'b', points: square(10) })
    // This undo takes back the rename. The move by 5 then drops the undone steps, so the redo
    // finds nothing and x stays 5 rather than going on to 3 or 8.
    editor.do(undo, byNumbers(5), redo)
    expect(editor.shape('a').points[0]).toEqual([5, 0])
    expect(editor.do(undo, redo).shape('a').points[0]).toEqual([5, 0])
  })

  test('steps through edits, and an edit in between ends what lay ahead', () => {
    const editor = editorWith([shape('a')]).do(rename('b'), rename('c'))
    // `map` runs the steps in order on the one editor, and each name is read right after its step.
    // The third undo and the third redo are past the ends and change nothing.
    const names = [undo, undo, undo, redo, redo, redo].map(step => editor.do(step).shape('a').name)
    expect(names).toEqual(['b', 'a', 'a', 'b', 'c', 'c'])
    // From `c` the undo gives `b`, and the rename to `d` drops `c` from what lay ahead, so the
    // redo does nothing. Two undos then pass `b` and reach `a`.
    expect(editor.do(undo, rename('d'), redo).shape('a').name).toBe('d')
    expect(editor.do(undo, undo).shape('a').name).toBe('a')
  })

  test('reaches back 50 edits', () => {
    const editor = editorWith([shape('a')])
    for (let edit = 1; edit <= 60; edit++) editor.do(rename(`${edit}`))
    // Of 60 renames the last 50 can be undone, which leads back to the name `10`; the other five
    // undos change nothing.
    for (let step = 0; step < 55; step++) editor.do(undo)
    expect(editor.shape('a').name).toBe('10')
  })

  test('joins nudges that follow each other, and prunes the selection', () => {
    const nudge = (coalesce: boolean): EditorAction => ({
      type: 'NUDGE_SELECTION',
      deltaX: 1,
      deltaY: 0,
      coalesce,
    })
    // The second nudge has `coalesce` set and joins the first, so the shape is 2 to the right
    // after a single undo step. Duplicating is the next step.
    const editor = editorWith([shape('a')]).do(
      { type: 'SELECT_FEATURE', featureId: 'a' },
      nudge(false),
      nudge(true),
      { type: 'DUPLICATE_FEATURES', featureIds: ['a'] },
    )
    expect(editor.state.selection).not.toEqual({ type: 'feature', featureId: 'a' })
    // The undo removes the copy that was selected, and a selection must not name a shape that is
    // gone.
    expect(editor.do(undo).state.selection).toEqual({ type: 'none' })
    // One undo takes back both nudges, from x = 2 to 0.
    expect(editor.do(undo).shape('a').points[0]).toEqual([0, 0])
    // Right after an undo there is nothing to join.
    editor.do({ type: 'SELECT_FEATURE', featureId: 'a' }, nudge(true), undo, redo)
    expect(editor.shape('a').points[0]).toEqual([1, 0])
  })
})

test('an action that names a locked shape does nothing at all', () => {
  const editor = editorWith([shape('a'), shape('b')], undefined, ['b'])
  const before = editor.state
  editor.do(
    { type: 'MOVE_FEATURES', featureIds: ['a', 'b'], deltaX: 1, deltaY: 0 },
    { type: 'SELECT_FEATURE', featureId: 'b' },
    { type: 'DELETE_FEATURE', featureId: 'b' },
  )
  // `toBe` asks for the same state object. The move names the free `a` as well, yet `a` must not
  // move either.
  expect(editor.state).toBe(before)
  // This action names no shapes, so the lock check lets it through; the locked `b` is left out of
  // the selection instead. A single shape left over gives a selection of type `feature`.
  expect(editor.do({ type: 'SELECT_ALL_FEATURES' }).state.selection).toEqual({
    type: 'feature',
    featureId: 'a',
  })
})

describe("the host's document", () => {
  test('keeps unchanged records, the selected node and how the layers are shown', () => {
    const a = shape('a')
    const editor = editorWith([a]).do(
      { type: 'SELECT_POINT', featureId: 'a', pointIndex: 3 },
      { type: 'TOGGLE_LAYER_LOCK', layerId: 'golf' },
    )
    const drawn = editor.shape('a')
    // Without an argument the very record `a` is sent again; with other points a new record is
    // made.
    const replace = (points = a.points): EditorAction => ({
      type: 'REPLACE_DOCUMENT',
      features: [points === a.points ? a : { ...a, points }],
      layers: [layer('golf', 'a')],
    })
    editor.do(replace())
    // The record must be the same object, because caches take a new record for a changed shape.
    expect(editor.shape('a')).toBe(drawn)
    // The incoming layer says `locked: false`, but the lock set in the editor wins.
    expect(editor.layer('golf').locked).toBe(true)
    // The version is 2 because `editorWith` has already put in one document. The history is
    // emptied, so no undo leads back past a replacement.
    expect(editor.state).toMatchObject({ documentVersion: 2, history: [], historyIndex: -1 })
    expect(editor.state.selection).toEqual({ type: 'point', featureId: 'a', pointIndex: 3 })
    // Three points are left, so node 3 no longer exists and the selection falls back to the whole
    // shape.
    editor.do(replace(square(10).slice(1)))
    expect(editor.state.selection).toEqual({ type: 'feature', featureId: 'a' })
  })

  test('keeps what was new selected under its stored name, though it lies on what it was copied from', () => {
    const stored = square(10).map(([x, y]): Point => [x + 0.01, y])
    // `a` and `b` lie exactly where the selected `copy` lies, but `a` was there before under its
    // own id and `b` has another surface. `c` is 0.01 off and still takes over the selection, with
    // the same node.
    const features = [shape('a'), shape('b', { surface: 'sand' }), shape('c', { points: stored })]
    const document: EditorAction = { type: 'REPLACE_DOCUMENT', features, layers: [layer('golf')] }
    const editor = editorWith([shape('a'), shape('copy')]).do(
      { type: 'SELECT_POINT', featureId: 'copy', pointIndex: 3 },
      document,
    )
    expect(editor.state.selection).toEqual({ type: 'point', featureId: 'c', pointIndex: 3 })
  })

  test('keeps a shape selected that gets its earlier type and name back', () => {
    // `green` has the outline of the selected `rough`, though its id and surface differ; `other`
    // keeps the default surface but is smaller. The selection follows the outline.
    const features = [shape('other', { points: square(5) }), shape('green', { surface: 'green' })]
    const editor = editorWith([shape('rough', { surface: 'deep_rough' })]).do(
      { type: 'SELECT_FEATURE', featureId: 'rough' },
      { type: 'REPLACE_DOCUMENT', features, layers: [layer('golf')] },
    )
    expect(editor.state.selection).toEqual({ type: 'feature', featureId: 'green' })
  })
})

describe('layers', () => {
  test('a drawn shape goes to the active layer, to the first, or to a new one', () => {
    // `shape` sets `layerId` to `golf`, so finding `a` in `water` shows that closing a shape
    // overwrites its layer.
    const close = (id: string): EditorAction => ({ type: 'CLOSE_SHAPE', newFeature: shape(id) })
    const editor = editorWith([], [layer('golf'), layer('water')])
    editor.do({ type: 'SET_ACTIVE_LAYER', layerId: 'water' }, close('a'))
    editor.do({ type: 'SET_ACTIVE_LAYER', layerId: 'gone' }, close('b'))
    expect([editor.shape('a').layerId, editor.shape('b').layerId]).toEqual(['water', 'golf'])
    const empty = editorWith([], []).do(close('a'))
    expect(empty.state.layers).toMatchObject([{ name: 'Layer 1', featureIds: ['a'] }])
  })

  test('shapes move to a place in the list, counted before they leave it', () => {
    const ids = ['w', 'x', 'y', 'z']
    const editor = editorWith(ids.map(id => shape(id))).do({
      type: 'MOVE_FEATURES_TO_POSITION',
      featureIds: ['x'],
      targetLayerId: 'golf',
      targetIndex: 3,
    })
    // Index 3 is the place before `z` while `x` is still in the list. Once `x` has left, that
    // place is index 2.
    expect(editor.layer('golf').featureIds).toEqual(['w', 'y', 'x', 'z'])
  })

  test('no shape is lost in a layer that is not there', () => {
    const editor = editorWith([shape('a')]).do(
      {
        type: 'MOVE_FEATURES_TO_POSITION',
        featureIds: ['a'],
        targetLayerId: 'gone',
        targetIndex: 0,
      },
      { type: 'MOVE_FEATURE_TO_LAYER', featureId: 'a', layerId: 'gone' },
    )
    expect(editor.layer('golf').featureIds).toEqual(['a'])
  })

  test('parts and merged shapes stand where their sources stood', () => {
    const editor = editorWith([shape('a'), shape('b'), shape('c')]).do({
      type: 'SPLIT_FEATURE',
      featureId: 'b',
      splitFeatures: [shape('b1'), shape('b2')],
    })
    expect(editor.layer('golf').featureIds).toEqual(['a', 'b1', 'b2', 'c'])
    editor.do({ type: 'MERGE_FEATURES', featureIds: ['c', 'b1'], mergedFeatures: [shape('m')] })
    // The merged shape takes the place of `b1`, the source that comes first in the layer, although
    // `c` is named first in the action.
    expect(editor.layer('golf').featureIds).toEqual(['a', 'm', 'b2'])
    expect(editor.state.selection).toEqual({ type: 'feature', featureId: 'm' })
  })

  test('a band lies under its source', () => {
    const editor = editorWith([shape('a', { name: 'Fairway_3' })]).do({
      type: 'EXTRUDE_FEATURES',
      featureIds: ['a'],
      offsetMeters: 2,
      updates: { surface: 'semi_rough' },
    })
    // Shapes are painted in the order of the layer's list, so the band must come before its
    // source. Its name comes from its new surface, not from `Fairway_3`.
    const [band, source] = editor.layer('golf').featureIds
    expect(source).toBe('a')
    expect(editor.shape(band!)).toMatchObject({ name: 'SemiRough_1', layerId: 'golf' })
  })

  test('an import adds its layers, or takes the place of every shape', () => {
    const imported = {
      features: [shape('i', { layerId: 'new' }), shape('j', { layerId: '?' })],
      layers: [layer('new')],
    }
    const editor = editorWith([shape('a')]).do({ type: 'IMPORT_FEATURES', ...imported })
    expect(editor.layer('golf').featureIds).toEqual(['a', 'j'])
    expect(editor.layer('new').featureIds).toEqual(['i'])
    editor.do({ type: 'IMPORT_FEATURES', ...imported, replaceExisting: true })
    expect(editor.state.layers).toMatchObject([{ id: 'new', featureIds: ['i', 'j'] }])
  })
})

test('the last nodes of an area take it with them', () => {
  // The shape starts with three nodes. Deleting one would leave two, which enclose no area, so the
  // shape goes, and its id leaves the layer too.
  const editor = editorWith([shape('a', { points: square(10).slice(1) })]).do({
    type: 'DELETE_POINT',
    featureId: 'a',
    pointIndex: 0,
  })
  expect(editor.state.features).toEqual([])
  expect(editor.layer('golf').featureIds).toEqual([])
})

test('custom pictures stand over the others and keep how they are shown', () => {
  const picture = {
    id: 'plan',
    url: 'x',
    visible: true,
    opacity: 1,
    locked: true,
    offsetX: 0,
    offsetY: 0,
    custom: true,
  }
  const editor = editorWith([]).do(
    { type: 'SET_CUSTOM_OVERLAYS', overlays: [picture] },
    { type: 'SET_OVERLAY_OPACITY', overlayId: 'plan', opacity: 0.4 },
    { type: 'REORDER_OVERLAYS', fromIndex: 3, toIndex: 0 },
    { type: 'SET_CUSTOM_OVERLAYS', overlays: [{ ...picture, offsetX: 7 }] },
  )
  // The last entry lies on top. The second list brings the offset 7 but also opacity 1, and the
  // 0.4 set in the editor is kept.
  expect(editor.state.overlays.at(-1)).toMatchObject({ id: 'plan', opacity: 0.4, offsetX: 7 })
})
