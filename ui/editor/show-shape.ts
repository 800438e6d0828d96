import { ringBounds } from '../../course/geometry/canvas-geometry'
import type { EditorSession } from './editor-session'
import { selectedIds, shapeById } from './reducer/reducer-parts'
import { framing } from './view/viewport'

/** Selects a shape and brings it into view. False when it cannot be, or is not on the map yet. */
export function showShape(
  { editor, view }: Pick<EditorSession, 'editor' | 'view'>,
  featureId: string,
): boolean {
  const { dispatch, getState, viewport } = editor
  dispatch({ type: 'SELECT_FEATURE', featureId })
  const shape = shapeById(getState(), featureId)
  if (shape && shape.points.length > 0) {
    viewport.set(framing(ringBounds(shape.points), view, viewport.get().zoom))
  }
  return !!shape && selectedIds(getState().selection).includes(featureId)
}
