import { ringBounds } from '../../course/geometry/canvas-geometry'
import type { EditorSession } from './editor-session'
import { framing } from './view/viewport'

/** A shape pressed in a list: selected and brought into view, or added to the selection. */
export function pickFromShapeList(
  { editor, view }: EditorSession,
  featureId: string,
  additive: boolean,
) {
  const { dispatch, getState, viewport } = editor
  if (additive) {
    dispatch({ type: 'TOGGLE_FEATURE_SELECTION', featureId })
    return
  }
  dispatch({ type: 'SELECT_FEATURE', featureId })
  const shape = getState().features.find(({ id }) => id === featureId)
  if (!shape?.points.length) return
  viewport.set(framing(ringBounds(shape.points), view, viewport.get().zoom))
}
