import { expect, test } from 'vitest'
import { createValueStore } from '../frame/value-store'
import { EditReports } from './edit-reports'
import { editorHandle } from './editor-handle'
import type { FeatureEdits } from './editor-inputs'
import type { EditorSession } from './editor-session'
import type { EditorAction, EditorDocument } from './editor-state'
import { selectedIds } from './reducer/reducer-parts'
import { editorWith, layer, shape } from './shapes.fixture'
import { initialVisibility } from './shown-shapes'
import { splineEditorReducer } from './spline-editor-reducer'

const course = (...ids: string[]): EditorDocument => ({
  features: ids.map(id => shape(id)),
  layers: [layer('golf', ...ids)],
})

function hostedEditor() {
  const store = createValueStore(editorWith([]).state)
  const dispatch = (action: EditorAction) => store.set(splineEditorReducer(store.get(), action))
  const heard: Record<keyof FeatureEdits, string[]>[] = []
  const reports = new EditReports(
    { getState: store.get, subscribe: store.subscribe, dispatch },
    () => ({
      onFeaturesEdited: ({ changed, added, removed }) =>
        heard.push({
          changed: changed.map(({ id }) => id),
          added: added.map(({ id }) => id),
          removed,
        }),
    }),
  )
  const end = reports.start()
  reports.replaceDocument(course('a', 'b', 'c'))
  return { state: store.get, dispatch, heard, reports, end }
}

const move = (featureId: string): EditorAction => ({
  type: 'MOVE_FEATURES',
  featureIds: [featureId],
  deltaX: 5,
  deltaY: 0,
})
const startDrag: EditorAction = { type: 'START_DRAG', target: { type: 'features', ids: ['a'] } }

test('what one press does is one report, and a document of the host is none', async () => {
  const { dispatch, heard, reports } = hostedEditor()
  await Promise.resolve()
  expect(heard).toEqual([])
  dispatch(move('a'))
  dispatch(move('b'))
  dispatch({ type: 'DELETE_FEATURE', featureId: 'c' })
  await Promise.resolve()
  expect(heard).toEqual([{ changed: ['a', 'b'], added: [], removed: ['c'] }])
  reports.replaceDocument(course('a'))
  await Promise.resolve()
  expect(heard).toHaveLength(1)
})

test('an older document takes in what was edited meanwhile', () => {
  const { state, dispatch, heard, reports } = hostedEditor()
  dispatch(startDrag)
  dispatch(move('a'))
  reports.replaceDocument(course('a', 'b', 'c', 'd'))
  dispatch({ type: 'DELETE_FEATURE', featureId: 'b' })
  dispatch({ type: 'CLOSE_SHAPE', newFeature: shape('new') })
  expect(state().features.map(({ id }) => id)).not.toContain('d')
  dispatch({ type: 'END_DRAG' })
  reports.flush()
  expect(heard).toEqual([{ changed: ['a'], added: ['new'], removed: ['b'] }])
  expect(state().layers[0]!.featureIds).toEqual(['a', 'c', 'd', 'new'])
  expect(state().features[0]!.points[0]).toEqual([5, 0])
  reports.flush()
  expect(heard).toHaveLength(1)
})

test("an edit that the host refuses gives way to the host's last document", async () => {
  const { state, dispatch, heard, reports } = hostedEditor()
  const before = state().features
  dispatch(move('a'))
  await Promise.resolve()
  reports.restoreDocument()
  expect(state().features).toEqual(before)
  await Promise.resolve()
  expect(heard).toHaveLength(1)
})

test('an editor closed in the middle of a drag still tells of it', () => {
  const { dispatch, heard, end } = hostedEditor()
  dispatch(startDrag)
  dispatch(move('a'))
  end()
  expect(heard).toEqual([{ changed: ['a'], added: [], removed: [] }])
})

test('copies that are dragged at once stay selected and in sight, whatever names the host gives them meanwhile', () => {
  const { state, dispatch, reports } = hostedEditor()
  const copied = { id: 'copied', label: 'Copied', featureIds: ['named a'], shown: false }
  const session = {
    editor: { getState: state, dispatch },
    inputs: createValueStore({ stepGroups: [copied] }),
    visibility: createValueStore(initialVisibility({ stepGroups: [copied] })),
  } as unknown as EditorSession
  const { selectFeatures } = editorHandle(session, reports, null!)
  selectFeatures(['a', 'b'])
  dispatch(startDrag)
  reports.replaceDocument(course('c', 'named a', 'named b'))
  expect(selectFeatures(['named a', 'named b'])).toBe(false)
  expect(selectedIds(state().selection)).toEqual(['a', 'b'])
  dispatch({ type: 'END_DRAG' })
  reports.flush()
  expect(selectFeatures(['named a', 'named b'])).toBe(true)
  expect(selectedIds(state().selection)).toEqual(['named a', 'named b'])
  expect([...session.visibility.get().steps]).toEqual(['copied'])
})
