import { ringBounds } from '../../course/geometry/canvas-geometry'
import type { EditorSession } from './editor-session'
import { selectedIds, shapeById } from './reducer/reducer-parts'
import { showAgain } from './shown-shapes'
import { framing } from './view/viewport'

/** Selects a shape and brings it into view. False when it cannot be, or is not on the map yet. */
export function showShape(
  { editor, view, visibility, inputs }: EditorSession,
  featureId: string,
): boolean {
  const { dispatch, getState, viewport } = editor
  dispatch({ type: 'SELECT_FEATURE', featureId })
  visibility.set(showAgain(visibility.get(), [featureId], inputs.get().stepGroups))
  const shape = shapeById(getState(), featureId)
  if (shape && shape.points.length > 0) {
    viewport.set(framing(ringBounds(shape.points), view, viewport.get().zoom))
  }
  return !!shape && selectedIds(getState().selection).includes(featureId)
}
