import { currentDrawKind } from './drawing-settings'
import type { MapTool } from './editor-inputs'
import type { EditorSession } from './editor-session'
import { selectModeOf } from './view/region-gestures'

/** What the next press on the map is for. */
export function mapToolOf(session: EditorSession): MapTool {
  const { editor, inputs, drawing } = session
  const { activeTool: tool } = editor.getState()
  const kind = tool === 'spline' ? currentDrawKind(inputs.get().drawKinds, drawing.get()) : null
  return { tool, kind, selectMode: selectModeOf(session) }
}
