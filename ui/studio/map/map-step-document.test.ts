import { expect, test } from 'vitest'
import { stepById } from '../../../course/draft/steps/studio-steps'
import type { EditorAction } from '../../editor/editor-state'
import { editorWith, layer, shape, square } from '../../editor/shapes.fixture'
import { mapStepDocument } from './map-step-document'

//  ┌─fringe─┐   ┌────shared────┐
//  │ green  │   │ left   right │
//  └────────┘   └──────────────┘
test('a green that is moved or turned whole, deleted, or given another type takes the fringe round it along', () => {
  const features = [
    shape('fringe', { surface: 'fringe', points: square(20) }),
    shape('shared', { surface: 'fringe', points: square(40, [100, 0]) }),
    shape('green', { surface: 'green', points: square(10, [5, 5]) }),
    shape('left', { surface: 'green', points: square(10, [105, 5]) }),
    shape('right', { surface: 'green', points: square(10, [125, 5]) }),
  ]
  const ids = features.map(({ id }) => id)
  const source = { pointsId: 'p', unitIds: ['u'], editable: true, role: 'golf-area' }
  const layout = {
    features,
    layers: [layer('golf', ...ids)],
    layouts: [],
    sources: new Map(ids.map(id => [id, source])),
  }
  const document = mapStepDocument(layout, stepById('golf')!, new Set(ids), {}, [])
  const editor = editorWith([]).do({ type: 'REPLACE_DOCUMENT', ...document })
  const fringesAfter = (...actions: EditorAction[]) => {
    editor.do(...actions)
    return ['fringe', 'shared'].map(id => Math.round(editor.shape(id).points[0]![0]))
  }
  const by = { deltaX: 3, deltaY: 0 }
  expect(fringesAfter({ type: 'MOVE_FEATURES', featureIds: ['green'], ...by })).toEqual([3, 100])
  expect(fringesAfter({ type: 'MOVE_FEATURES', featureIds: ['green'], ...by })).toEqual([6, 100])
  const select: EditorAction = { type: 'SELECT_FEATURE', featureId: 'green' }
  expect(fringesAfter(select, { type: 'NUDGE_SELECTION', ...by })).toEqual([9, 100])

  const turn = { featureIds: ['green'], angleDegrees: 180 }
  expect(fringesAfter({ type: 'ROTATE_FEATURES', ...turn })).toEqual([29, 100])

  const node = { featureId: 'green', pointIndex: 0 }
  expect(fringesAfter({ type: 'MOVE_POINT', ...node, newPosition: [0, 0] })).toEqual([29, 100])
  expect(fringesAfter({ type: 'MOVE_FEATURES', featureIds: ['left'], ...by })).toEqual([29, 100])

  const retype = [{ featureId: 'green', updates: { surface: 'fairway' } }]
  editor.do({ type: 'UPDATE_FEATURES_BATCH', featureUpdates: retype })
  expect(editor.state.features.map(({ id }) => id)).toEqual(['shared', 'green', 'left', 'right'])
  editor.do({ type: 'UNDO' })
  editor.do({ type: 'DELETE_FEATURES', featureIds: ['green', 'left'] })
  expect(editor.state.features.map(({ id }) => id)).toEqual(['shared', 'right'])
})
