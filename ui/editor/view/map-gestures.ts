/**
 * What the mouse does on the editor's map: what a press takes, and the drag that it begins. Presses
 * decide at once; moves of a drag wait for the next animation frame, which uses the latest pointer.
 */
import { isGroundBandSurface } from '../../../course/catalogs/surfaces/draw-targets'
import type { Point } from '../../../course/geometry/point'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { drawnType, finishShape, placePoint } from '../draw-shapes'
import { type EditorSession, patch } from '../editor-session'
import { togglePicked } from '../picked-points'
import { selectedIds } from '../reducer/reducer-parts'
import {
  type Drag,
  isCtrl,
  minus,
  moveHandle,
  movePicture,
  moveShapes,
  moveVertex,
  type Pointer,
  panMap,
  slideLayout,
} from './drags'
import { findInsertion, pickHandle, pickOverlay, pickShape, pickVertex } from './picking'
import { selectModeOf } from './region-gestures'
import { fromView } from './viewport'

const isShift = (pointer: Pointer) => pointer.shiftKey && !pointer.ctrlKey && !pointer.metaKey

export class MapGestures {
  private drag: (Drag & { press: Point }) | null = null
  /** Since the last press, so that the click that follows a drag neither places a point nor finishes. */
  private hasDragged = false
  private waitingPointer: Pointer | null = null
  private frame = 0

  constructor(private readonly session: EditorSession) {}

  private get state() {
    return this.session.editor.getState()
  }

  private get dispatch() {
    return this.session.editor.dispatch
  }

  private get zoom() {
    return this.session.editor.viewport.get().zoom
  }

  /** In canvas metres; null while the map is not laid out. */
  pointAt({ clientX, clientY }: Pick<Pointer, 'clientX' | 'clientY'>): Point | null {
    const { surface, editor } = this.session
    const toScreen = surface.current?.getScreenCTM()
    if (!toScreen) return null
    const { x, y } = new DOMPoint(clientX, clientY).matrixTransform(toScreen.inverse())
    return fromView(editor.viewport.get(), [x, y])
  }

  metresPerPixel(): number {
    const { pixelsPerMetre } = this.session.sizes.get()
    return 1 / (pixelsPerMetre ?? Math.max(this.zoom, 0.01))
  }

  /**
   * How near the pointer must come, in canvas metres: as many as given at zoom 1, but on a wide
   * canvas, where that is next to nothing, at least a few pixels. Small marks need more of them.
   */
  private reach(metres: number, pixels = 3): number {
    return Math.max(metres / this.zoom, pixels * this.metresPerPixel())
  }

  /** Also while it may still be a click. */
  get isPan() {
    return this.drag?.target?.type === 'map'
  }

  private begin(press: Point, drag: Drag) {
    this.drag = { ...drag, press }
    // A pan is told once it moves: at each click of whoever draws, the cursor and the next line would flicker.
    if (drag.target && !this.isPan) this.dispatch({ type: 'START_DRAG', target: drag.target })
  }

  press(pointer: Pointer) {
    // Another button went down in the middle of a drag.
    this.release()
    this.hasDragged = false
    const { session } = this
    const point = this.pointAt(pointer)
    if (!point) return
    if (pointer.button === 2) this.begin(point, panMap(session, point, 2))
    if (pointer.button !== 0 || selectModeOf(session) !== 'click') return
    if (session.inputs.get().onShapesMoved) {
      this.begin(point, slideLayout(session))
      return
    }
    const { overlays, activeTool } = this.state
    const overlay = pickOverlay(overlays, session.editor.canvasSize, point)
    if (overlay) {
      this.begin(point, movePicture(session, overlay.id))
      return
    }
    if (activeTool !== 'select') {
      // Whoever draws drags the map on to the next place. A click that slips still sets its point.
      this.begin(point, { ...panMap(session, point), slack: 10 })
      return
    }
    if (this.pressHandle(pointer, point)) return
    if (isShift(pointer) && this.insertVertex(point)) return
    this.pressShape(pointer, point)
  }

  /** The shapes on the map that a press can take. */
  private pickableShapes(): LayoutFeature[] {
    const { layers, lockedFeatureIds } = this.state
    const locked = new Set(layers.filter(layer => layer.locked).map(({ id }) => id))
    return this.session
      .shownShapes()
      .filter(({ id, layerId }) => !locked.has(layerId) && !lockedFeatureIds.has(id))
  }

  private pressHandle(pointer: Pointer, point: Point): boolean {
    const { selection } = this.state
    if (selection.type !== 'point') return false
    const shape = this.pickableShapes().find(({ id }) => id === selection.featureId)
    if (shape?.curveMode !== 'bezier') return false
    const handle = pickHandle(shape, selection.pointIndex, point, this.reach(10, 6))
    if (!handle) return false
    const { segmentIndex, controlIndex } = handle
    const target = { featureId: shape.id, segmentIndex, controlIndex }
    if (isCtrl(pointer)) this.dispatch({ type: 'RETRACT_HANDLE', ...target })
    else this.begin(point, moveHandle(this.session, target))
    return true
  }

  private insertionAt(point: Point) {
    const byId = new Map(this.pickableShapes().map(shape => [shape.id, shape]))
    for (const id of selectedIds(this.state.selection)) {
      const shape = byId.get(id)
      const place = shape && findInsertion(shape, point, this.reach(10, 6))
      if (place) return { featureId: id, ...place }
    }
    return null
  }

  private insertVertex(point: Point): boolean {
    const found = this.insertionAt(point)
    if (!found) return false
    const { featureId, index: pointIndex, position } = found
    this.dispatch({ type: 'INSERT_POINT', featureId, pointIndex, point: position })
    patch(this.session.pointerMarks, { insertion: null })
    return true
  }

  /** The vertex that a drag takes. Shapes beneath the pressed one have theirs out of sight. */
  private vertexAt(point: Point, shapes: readonly LayoutFeature[], pressed?: LayoutFeature) {
    const inSight = pressed ? shapes.slice(shapes.indexOf(pressed)) : shapes
    const selected = new Set(selectedIds(this.state.selection))
    // No wider: the vertices of a course seen from afar lie so close that no shape could be moved.
    const reach = 10 / this.zoom
    return pickVertex(inSight, selected, point, reach, this.session.sizes.get().pointRadius)
  }

  private pressShape(pointer: Pointer, press: Point) {
    const { session, dispatch } = this
    const shapes = this.pickableShapes()
    const shape = pickShape(shapes, press, this.reach(8), session.sizes.get().lineWidth)
    if (isCtrl(pointer)) {
      if (shape) dispatch({ type: 'TOGGLE_FEATURE_SELECTION', featureId: shape.id })
      return
    }
    const selected = selectedIds(this.state.selection)
    const isSelected = !!shape && selected.includes(shape.id)
    // Several selected shapes show no vertices: whoever presses one of them means to move them all.
    const isGroup = isSelected && selected.length > 1
    const vertex = isGroup ? undefined : this.vertexAt(press, shapes, shape)
    const featureId = (shape ?? vertex?.shape)?.id
    const select = () =>
      dispatch(featureId ? { type: 'SELECT_FEATURE', featureId } : { type: 'CLEAR_SELECTION' })
    if (vertex) {
      const target = { featureId: vertex.shape.id, pointIndex: vertex.index }
      this.begin(press, {
        ...moveVertex(session, vertex.shape, vertex.index),
        // A mere click can't mean a vertex that isn't shown.
        release: hasMoved => (hasMoved ? dispatch({ type: 'SELECT_POINT', ...target }) : select()),
      })
      return
    }
    // The ground lies everywhere: whoever drags it alone means the map, also after a click on it.
    const isPan = !shape || (isGroundBandSurface(shape.surface) && !isGroup)
    if (!isPan && !isSelected) select()
    const drag = isPan ? panMap(session, press) : moveShapes(session, shape.id, selected)
    this.begin(press, { ...drag, release: hasMoved => !hasMoved && select() })
  }

  /** A press on one of the markers of the selected shape. */
  pressMarker(featureId: string, pointIndex: number, pointer: Pointer) {
    this.release()
    this.hasDragged = false
    const point = this.pointAt(pointer)
    const { activeTool, features, lockedFeatureIds, selection } = this.state
    const shape = features.find(({ id }) => id === featureId)
    const placesPoints = activeTool === 'spline' && drawnType(this.session) === 'point'
    // Whoever plants trees means the map, and not the corners of an area.
    if (placesPoints && shape?.renderType !== 'point') {
      this.press(pointer)
      return
    }
    if (!point || !shape || lockedFeatureIds.has(featureId)) return
    const { pickedPoints } = this.session
    if (isCtrl(pointer)) {
      const picked = togglePicked(pickedPoints.get(), selection, featureId, pointIndex)
      this.dispatch({ type: 'SELECT_POINT', featureId, pointIndex })
      pickedPoints.set(picked)
      return
    }
    const drag = moveVertex(this.session, shape, pointIndex)
    this.dispatch({ type: 'SELECT_POINT', featureId, pointIndex })
    this.begin(point, drag)
    pickedPoints.set({ featureId, indices: [pointIndex] })
  }

  move(pointer: Pointer) {
    // The button may have been released outside the page, which got no event.
    this.release(pointer)
    this.mark(pointer)
    if (!this.drag) return
    this.waitingPointer = pointer
    this.frame ||= requestAnimationFrame(() => this.moveDrag())
  }

  private moveDrag() {
    cancelAnimationFrame(this.frame)
    this.frame = 0
    const { drag, waitingPointer: pointer } = this
    this.waitingPointer = null
    const point = pointer && this.pointAt(pointer)
    if (!drag || !point) return
    const by = minus(point, drag.press)
    if (!this.hasDragged) {
      if (Math.hypot(...by) < (drag.slack ?? 0) * this.metresPerPixel()) return
      this.hasDragged = true
      if (this.isPan) this.dispatch({ type: 'START_DRAG', target: { type: 'map' } })
    }
    drag.move({ point, by, pointer })
  }

  /** Where a click would put a point. */
  private mark(pointer: Pointer) {
    const { activeTool, activePoints } = this.state
    const isDrawing = activeTool === 'spline' && activePoints.length > 0
    const mayInsert = activeTool === 'select' && isShift(pointer) && !this.drag
    const point = isDrawing || mayInsert ? this.pointAt(pointer) : null
    const rubberBand = isDrawing ? point : null
    const insertion = (mayInsert && point && this.insertionAt(point)?.position) || null
    const marks = this.session.pointerMarks.get()
    if (rubberBand !== marks.rubberBand || insertion !== marks.insertion) {
      this.session.pointerMarks.set({ rubberBand, insertion })
    }
  }

  /** A button went up; another one does not end the drag. */
  release(pointer?: Pointer) {
    const { drag } = this
    if (!drag || (pointer && pointer.buttons & (drag.button ?? 1))) return
    // The last move may still wait for its frame, and the shape belongs where it was let go.
    this.moveDrag()
    this.drag = null
    drag.release?.(this.hasDragged)
    if (this.state.dragTarget) this.dispatch({ type: 'END_DRAG' })
  }

  leave() {
    this.release()
    this.session.pointerMarks.set({ rubberBand: null, insertion: null })
  }

  /** `detail` counts the clicks of a double click. */
  click(pointer: Pointer & { detail: number }) {
    const { activeTool } = this.state
    if (pointer.detail > 1 || pointer.button !== 0 || this.drag || this.hasDragged) return
    const point = this.pointAt(pointer)
    if (!point) return
    if (activeTool === 'magicWand') {
      const { canvasSize } = this.session.editor
      const inside = (value: number) => Math.min(canvasSize, Math.max(0, value))
      const { isTracing } = this.session.drawing.get().wand
      if (!isTracing) this.session.trace.current?.([inside(point[0]), inside(point[1])])
    } else if (activeTool === 'spline') {
      placePoint(this.session, point, this.reach(10, 6))
    }
  }

  doubleClick() {
    if (!this.hasDragged) finishShape(this.session)
  }
}
