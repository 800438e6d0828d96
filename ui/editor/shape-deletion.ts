/** Takes shapes off the course, after a question when another course shares one of them. */
import { isClosed } from './bezier/bezier-controls'
import type { EditorSession } from './editor-session'
import { withCompanions } from './reducer/reducer-parts'

/** The other courses that share any of the shapes, sorted. */
export function sharedCourseNames(
  shared: ReadonlyMap<string, readonly string[]>,
  ids: readonly string[],
): string[] {
  return [...new Set(ids.flatMap(id => shared.get(id) ?? []))].sort()
}

function ask(
  { editor, deleteQuestion }: EditorSession,
  ids: readonly string[],
  remove: () => void,
) {
  const courses = sharedCourseNames(editor.getState().sharedFeatures, ids)
  if (courses.length === 0) remove()
  else deleteQuestion.set({ courses, count: ids.length, onConfirm: remove })
}

/** For whatever puts other shapes in the place of these: those that are shared go everywhere. */
export function requestShapeReplace(
  session: EditorSession,
  ids: readonly string[],
  replace: () => void,
) {
  const { sharedFeatures } = session.editor.getState()
  ask(
    session,
    ids.filter(id => sharedFeatures.get(id)?.length),
    replace,
  )
}

export function requestShapeDelete(session: EditorSession, ids: readonly string[]) {
  const [featureId, ...others] = ids
  if (featureId === undefined) return
  ask(session, withCompanions(session.editor.getState(), ids), () =>
    session.editor.dispatch(
      others.length > 0
        ? { type: 'DELETE_FEATURES', featureIds: ids }
        : { type: 'DELETE_FEATURE', featureId },
    ),
  )
}

export function requestLayerDelete(session: EditorSession, layerId: string) {
  const { dispatch, getState } = session.editor
  const ids = getState().layers.find(({ id }) => id === layerId)?.featureIds ?? []
  requestShapeReplace(session, ids, () => dispatch({ type: 'DELETE_LAYER', layerId }))
}

/** The last nodes that a shape needs take it with them. */
export function requestPointDelete(
  session: EditorSession,
  featureId: string,
  pointIndex: number,
  preserveShape: boolean,
) {
  const shape = session.editor.getState().features.find(({ id }) => id === featureId)
  if (!shape) return
  const takesShape = shape.points.length <= (isClosed(shape) ? 3 : 2)
  ask(session, takesShape ? [featureId] : [], () =>
    session.editor.dispatch({ type: 'DELETE_POINT', featureId, pointIndex, preserveShape }),
  )
}
