import { useMemo } from 'react'
import { useStoreValue } from '../frame/value-store'
import { toggled } from '../kit/toggled'
import { useEditorScreen } from './editor-screen'
import { patch } from './editor-session'
import { useEditorSession } from './editor-session-context'
import { useEditorState } from './editor-store'
import { ShapesList } from './panels/shapes-list'
import { selectedIds } from './reducer/reducer-parts'
import { showShape } from './show-shape'

/** The list of a step's shapes; a pick there brings the shape into view. */
export function StepShapes() {
  const { shapeList } = useEditorScreen().inputs
  const { session } = useEditorSession()
  const { editor, visibility } = session
  const { hidden } = useStoreValue(visibility)
  const selection = useEditorState(state => state.selection)
  const selected = useMemo(() => new Set(selectedIds(selection)), [selection])
  if (!shapeList) return null

  const { ids, titles, groups, origin, kindWords, selects } = shapeList
  const pickFromShapeList = (id: string, additive: boolean) => {
    const featureId = selects?.(id) ?? id
    if (additive) editor.dispatch({ type: 'TOGGLE_FEATURE_SELECTION', featureId })
    // A locked one cannot be selected. What was before must not stay in its place.
    else if (!showShape(session, featureId)) editor.dispatch({ type: 'CLEAR_SELECTION' })
  }
  return (
    <ShapesList
      ids={ids}
      titles={titles}
      groups={groups}
      origin={origin}
      kindWords={kindWords}
      hidden={hidden}
      selected={selected}
      onSelect={pickFromShapeList}
      onShow={(id, shown) => patch(visibility, { hidden: toggled(hidden, id, !shown) })}
    />
  )
}
