/** Placing the points of a new shape, and finishing it. */

import { clampToBox, samePoint } from '../../course/geometry/canvas-geometry'
import type { Point } from '../../course/geometry/point'
import type { LayoutFeature, RenderType } from '../../course/layout/layout-document'
import { toggled } from '../kit/toggled'
import { pointDistance } from './canvas/hit-tests'
import { isOutlineSurface } from './canvas/surface-kinds'
import { visibilityGroupOf } from './canvas/visibility-groups'
import { currentDrawKind, effectiveRenderType } from './drawing-settings'
import { type EditorSession, patch } from './editor-session'
import type { SplineEditorState } from './editor-state'
import { outerCanvasSize } from './initial-state'
import { newShape } from './new-shape'
import { requestShapeDelete } from './shape-deletion'

export const leastPoints: Record<RenderType, number> = { point: 1, line: 2, polygon: 3 }

/** The type of the shape being drawn. */
export function drawnType({ editor, drawing, inputs }: EditorSession): RenderType {
  const settings = drawing.get()
  const kind = currentDrawKind(inputs.get().drawKinds, settings)
  return effectiveRenderType(editor.getState().selectedSurface, settings.shapeType, kind)
}

/** A click with the drawing tool; `reach` is how near to its first point an area closes. */
export function placePoint(session: EditorSession, at: Point, reach: number) {
  const { editor, pointerMarks, view } = session
  const { origin, extent } = view
  const end = origin + extent
  const point = clampToBox(at, { minX: origin, minY: origin, maxX: end, maxY: end })
  const type = drawnType(session)
  if (type === 'point') {
    addShape(session, shapeOf(session, [point], type))
    return
  }
  const { activePoints } = editor.getState()
  const closes =
    type === 'polygon' &&
    activePoints.length >= 3 &&
    pointDistance(point, activePoints[0]!) <= reach
  if (closes) {
    finishShape(session)
    return
  }
  // Whoever clicks twice means to finish, and a shape with a node twice would lose its curves.
  const last = activePoints.at(-1)
  if (last && samePoint(point, last)) return
  patch(pointerMarks, { rubberBand: point })
  editor.dispatch({ type: 'ADD_POINT', point })
}

export function finishShape(session: EditorSession) {
  const { editor, notes } = session
  const { activeTool, activePoints } = editor.getState()
  const type = drawnType(session)
  if (activeTool !== 'spline' || activePoints.length < leastPoints[type]) return
  const shape = shapeOf(session, activePoints, type)
  if (type === 'polygon' && leavesPlayableArea(session, shape)) {
    patch(notes, { playableArea: { since: performance.now() } })
  }
  addShape(session, shape)
}

function shapeOf({ editor, drawing }: EditorSession, points: Point[], renderType: RenderType) {
  const { selectedSurface: surface, activeLayerId: layerId, features } = editor.getState()
  return newShape({ surface, renderType, points, layerId, features, settings: drawing.get() })
}

/** Nothing is played in the surroundings of a course that has some. */
function leavesPlayableArea({ editor }: EditorSession, { surface, points }: LayoutFeature) {
  const { assets, canvasSize } = editor
  return (
    outerCanvasSize(assets) !== undefined &&
    !isOutlineSurface(surface) &&
    points.some(point => point.some(value => value < 0 || value > canvasSize))
  )
}

/** Adds a drawn or traced shape, and tells where it went when it cannot be seen. */
export function addShape({ editor, notes, visibility }: EditorSession, newFeature: LayoutFeature) {
  const { layers, activeLayerId } = editor.getState()
  const layer = layers.find(({ id }) => id === activeLayerId)
  if (layer && !layer.visible) patch(notes, { hiddenLayer: { name: layer.name } })
  const { surfaceGroups } = visibility.get()
  const group = visibilityGroupOf(newFeature.surface)
  if (!surfaceGroups.has(group)) {
    patch(visibility, { surfaceGroups: toggled(surfaceGroups, group, true) })
  }
  editor.dispatch({ type: 'CLOSE_SHAPE', newFeature })
}

export function undoLastPoint(session: EditorSession) {
  const { editor } = session
  if (drawnType(session) !== 'point') {
    editor.dispatch({ type: 'UNDO_POINT' })
    return
  }
  const newest = newestPoint(editor.getState())
  if (newest) requestShapeDelete(session, [newest.id])
}

type Drawn = Pick<SplineEditorState, 'features' | 'activeLayerId' | 'selectedSurface'>

/** The last shape that is drawn as a point, of the surface and in the layer that are drawn now. */
export const newestPoint = ({ features, activeLayerId, selectedSurface }: Drawn) =>
  features.findLast(
    ({ renderType, layerId, surface }) =>
      renderType === 'point' && layerId === activeLayerId && surface === selectedSurface,
  )
