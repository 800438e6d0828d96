import type { EditorSession } from './editor-session'

/** Of one surface or layer, if asked for. Hidden shapes stay out: nobody would see what becomes of them. */
export const selectAll = (
  { editor, shownShapes }: EditorSession,
  only: { surface?: string; layerId?: string } = {},
) => editor.dispatch({ type: 'SELECT_ALL_FEATURES', ...only, shown: shownShapes() })
