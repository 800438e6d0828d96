import { useMemo } from 'react'
import { ringBounds } from '../../course/geometry/canvas-geometry'
import { useStoreValue } from '../frame/value-store'
import { useEditorScreen } from './editor-screen'
import { patch } from './editor-session'
import { useEditorSession } from './editor-session-context'
import { useEditorState } from './editor-store'
import { ShapesList } from './panels/shapes-list'
import { selectedIds, shapeById } from './reducer/reducer-parts'
import { toggled } from './shown-shapes'
import { framing } from './view/viewport'

/** The list of a step's shapes; a pick there brings the shape into view. */
export function StepShapes() {
  const { shapeList } = useEditorScreen().inputs
  const { editor, visibility, view } = useEditorSession().session
  const { hidden } = useStoreValue(visibility)
  const selection = useEditorState(state => state.selection)
  const selected = useMemo(() => new Set(selectedIds(selection)), [selection])
  if (!shapeList) return null

  const pick = (featureId: string, additive: boolean) => {
    const { dispatch, getState, viewport } = editor
    if (additive) {
      dispatch({ type: 'TOGGLE_FEATURE_SELECTION', featureId })
      return
    }
    dispatch({ type: 'SELECT_FEATURE', featureId })
    const shape = shapeById(getState(), featureId)
    if (!shape || shape.points.length === 0) return
    viewport.set(framing(ringBounds(shape.points), view, viewport.get().zoom))
  }
  const { ids, titles, groups, origin } = shapeList
  return (
    <ShapesList
      ids={ids}
      titles={titles}
      groups={groups}
      origin={origin}
      hidden={hidden}
      selected={selected}
      onSelect={pick}
      onShow={(id, shown) => patch(visibility, { hidden: toggled(hidden, id, !shown) })}
    />
  )
}
