/**
 * What the mouse does on the editor's map. Presses decide at once; moves wait for the next
 * animation frame, which uses the latest pointer and the latest state.
 */
import type { Point } from '../../../course/geometry/point'
import type { LayoutFeature } from '../../../course/layout/records'
import { panDelta } from '../../map/pan-speed'
import { finishShape, placePoint } from '../draw-shapes'
import { type EditorSession, patch } from '../editor-session'
import type { DragTarget } from '../editor-state'
import { togglePicked } from '../picked-points'
import { selectedIds } from '../reducer/reducer-parts'
import { findInsertion, pickHandle, pickOverlay, pickShape, pickVertex } from './picking'
import { selectModeOf } from './region-gestures'
import { fromView } from './viewport'

/** Of React's and the browser's mouse events alike. */
export type Pointer = Pick<
  MouseEvent,
  'clientX' | 'clientY' | 'shiftKey' | 'ctrlKey' | 'metaKey' | 'button' | 'buttons'
>

/** How far the pointer moves, in pixels, before a drag begins. */
const slack = { selected: 4, other: 10 }

/** These are two parts of one picture. */
const overlayPairs = [
  ['googleOverlay', 'googleOverlayOuter'],
  ['bingOverlay', 'bingOverlayOuter'],
]

const isCtrl = (pointer: Pointer) => (pointer.ctrlKey || pointer.metaKey) && !pointer.shiftKey
const isShift = (pointer: Pointer) => pointer.shiftKey && !pointer.ctrlKey && !pointer.metaKey

const minus = (a: Point, b: Point): Point => [a[0] - b[0], a[1] - b[1]]
const plus = (a: Point, b: Point): Point => [a[0] + b[0], a[1] + b[1]]

const onOneAxis = ([x, y]: Point): Point => (Math.abs(x) >= Math.abs(y) ? [x, 0] : [0, y])

interface DragAnchor {
  press: Point
  /** Where the pressed vertex was. */
  vertex: Point | null
  applied: Point
}

export class MapGestures {
  /** How many pixels the pointer must move to begin the drag; null once it has begun. */
  private threshold: number | null = null
  private anchor: DragAnchor | null = null
  private hasMoved = false
  /** Since the last press, so that the click that follows a drag places no point. */
  private hasDragged = false
  private idsAtPress: string[] = []
  private panFrom: Point | null = null
  private waitingPan: Point = [0, 0]
  private panFrame = 0
  private waitingPointer: Pointer | null = null
  private dragFrame = 0
  private layoutShift: { press: Point; total: Point } | null = null

  constructor(private readonly session: EditorSession) {}

  /** Cancels what waits for a frame. */
  end() {
    cancelAnimationFrame(this.panFrame)
    cancelAnimationFrame(this.dragFrame)
    this.panFrame = 0
    this.dragFrame = 0
  }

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
   * canvas, where that is next to nothing, at least a few pixels.
   */
  private reach(metres: number): number {
    return Math.max(metres / this.zoom, 0.4 * metres * this.metresPerPixel())
  }

  private isHeld({ buttons }: Pointer): boolean {
    return (buttons & (this.state.dragType === 'pan' ? 2 : 1)) !== 0
  }

  private startDrag(start: Point, target: DragTarget) {
    const dragType = {
      feature: 'move-feature',
      point: 'move-point',
      'bezier-control': 'move-bezier-control',
      overlay: 'move-overlay',
    } as const
    this.dispatch({ type: 'START_DRAG', dragType: dragType[target.type], start, target })
  }

  private arm(threshold: number, press: Point, vertex: Point | null = null) {
    this.threshold = threshold
    this.anchor = { press, vertex, applied: [0, 0] }
  }

  press(pointer: Pointer) {
    const point = this.pointAt(pointer)
    // Another button went down in the middle of a drag.
    this.finishDrag()
    this.hasDragged = false
    if (pointer.button === 2) {
      if (!point) return
      this.panFrom = [pointer.clientX, pointer.clientY]
      this.dispatch({ type: 'START_DRAG', dragType: 'pan', start: point })
      return
    }
    if (pointer.button !== 0 || selectModeOf(this.session) !== 'click') return
    this.idsAtPress = selectedIds(this.state.selection)
    if (!point) return
    if (this.session.inputs.get().onShapesMoved) {
      this.layoutShift = { press: point, total: [0, 0] }
      this.session.shapesShift.set([0, 0])
      return
    }
    const overlay = pickOverlay(this.state.overlays, this.session.editor.canvasSize, point)
    if (overlay) {
      this.startDrag(point, { type: 'overlay', id: overlay.id })
      return
    }
    if (this.state.activeTool !== 'select') return
    this.threshold = null
    this.anchor = null
    if (this.pressHandle(pointer, point)) return
    if (isShift(pointer) && this.insertVertex(point)) return
    const shapes = this.pickableShapes()
    const { lineWidth } = this.session.sizes.get()
    const shape = pickShape(shapes, point, this.reach(8), lineWidth)
    // Several selected shapes show no vertices: whoever presses one of them means to move them all.
    const isGroup = this.idsAtPress.length > 1 && !!shape && this.idsAtPress.includes(shape.id)
    if (!isCtrl(pointer) && !isGroup && this.pressVertex(point, shapes)) return
    this.pressShape(pointer, point, shape)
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
    const handle = pickHandle(shape, selection.pointIndex, point, this.reach(10))
    if (!handle) return false
    const { segmentIndex, controlIndex } = handle
    const target = { featureId: shape.id, segmentIndex, controlIndex }
    if (isCtrl(pointer)) {
      this.dispatch({ type: 'RETRACT_HANDLE', ...target })
    } else {
      this.arm(slack.selected, point)
      this.startDrag(point, { type: 'bezier-control', ...target })
    }
    return true
  }

  private insertionAt(point: Point) {
    const byId = new Map(this.pickableShapes().map(shape => [shape.id, shape]))
    for (const id of selectedIds(this.state.selection)) {
      const shape = byId.get(id)
      const place = shape && findInsertion(shape, point, this.reach(10))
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

  private pressVertex(point: Point, shapes: readonly LayoutFeature[]): boolean {
    const selected = new Set(selectedIds(this.state.selection))
    // No wider: the vertices of a course seen from afar lie so close that no shape could be moved.
    const vertex = pickVertex(shapes, selected, point, 10 / this.zoom)
    if (!vertex) return false
    this.takeVertex(point, vertex.shape, vertex.index)
    return true
  }

  private takeVertex(point: Point, shape: LayoutFeature, pointIndex: number) {
    const { selection } = this.state
    const wasSelected =
      selection.type === 'point' &&
      selection.featureId === shape.id &&
      selection.pointIndex === pointIndex
    const vertex = { featureId: shape.id, pointIndex }
    this.arm(wasSelected ? slack.selected : slack.other, point, shape.points[pointIndex])
    this.dispatch({ type: 'SELECT_POINT', ...vertex })
    this.startDrag(point, { type: 'point', ...vertex })
  }

  private pressShape(pointer: Pointer, point: Point, shape: LayoutFeature | undefined) {
    if (!shape) {
      if (!isCtrl(pointer)) this.dispatch({ type: 'CLEAR_SELECTION' })
      return
    }
    if (isCtrl(pointer)) {
      this.dispatch({ type: 'TOGGLE_FEATURE_SELECTION', featureId: shape.id })
      return
    }
    const wasSelected = this.idsAtPress.includes(shape.id)
    if (!wasSelected) this.dispatch({ type: 'SELECT_FEATURE', featureId: shape.id })
    this.arm(wasSelected ? slack.selected : slack.other, point)
    this.hasMoved = false
    this.startDrag(point, { type: 'feature', id: shape.id })
  }

  /** A press on one of the markers of the selected shape. */
  pressMarker(featureId: string, pointIndex: number, pointer: Pointer) {
    const point = this.pointAt(pointer)
    const { features, lockedFeatureIds, selection } = this.state
    const shape = features.find(({ id }) => id === featureId)
    if (!point || !shape || lockedFeatureIds.has(featureId)) return
    this.idsAtPress = selectedIds(selection)
    this.hasDragged = false
    const { pickedPoints } = this.session
    if (isCtrl(pointer)) {
      const picked = togglePicked(pickedPoints.get(), selection, featureId, pointIndex)
      this.dispatch({ type: 'SELECT_POINT', featureId, pointIndex })
      pickedPoints.set(picked)
      return
    }
    this.takeVertex(point, shape, pointIndex)
    pickedPoints.set({ featureId, indices: [pointIndex] })
  }

  move(pointer: Pointer) {
    const { isDragging, dragType, dragStart, activeTool, activePoints } = this.state
    // The button was released outside the page, which got no event.
    if ((isDragging || this.layoutShift) && !this.isHeld(pointer)) {
      this.release()
      return
    }
    if (this.layoutShift) {
      const point = this.pointAt(pointer)
      if (!point) return
      this.layoutShift.total = minus(point, this.layoutShift.press)
      this.session.shapesShift.set(this.layoutShift.total)
      return
    }
    const isDrawing = activeTool === 'spline' && activePoints.length > 0
    const mayInsert = activeTool === 'select' && isShift(pointer) && !isDragging
    const marks = this.session.pointerMarks.get()
    const insertion = mayInsert ? this.insertionUnder(pointer) : null
    if (isDrawing || insertion !== marks.insertion) {
      const rubberBand = isDrawing ? this.pointAt(pointer) : marks.rubberBand
      this.session.pointerMarks.set({ rubberBand, insertion })
    }
    if (!isDragging || !dragStart) return
    if (dragType === 'pan') {
      this.pan(pointer)
      return
    }
    // Events are used again by some browsers; keep what counts of them.
    const { clientX, clientY, shiftKey, ctrlKey, metaKey, button, buttons } = pointer
    this.waitingPointer = { clientX, clientY, shiftKey, ctrlKey, metaKey, button, buttons }
    this.dragFrame ||= requestAnimationFrame(() => this.runDragStep())
  }

  private insertionUnder(pointer: Pointer): Point | null {
    const point = this.pointAt(pointer)
    return (point && this.insertionAt(point)?.position) ?? null
  }

  private pan({ clientX, clientY }: Pointer) {
    const { editor, view } = this.session
    const [fromX, fromY] = this.panFrom ?? [clientX, clientY]
    const factor = (Math.min(1, editor.canvasSize / 1000) * view.extent) / editor.canvasSize
    const { dx, dy } = panDelta(clientX - fromX, clientY - fromY, factor)
    this.panFrom = [clientX, clientY]
    this.waitingPan = plus(this.waitingPan, [dx, dy])
    this.panFrame ||= requestAnimationFrame(() => this.runPan())
  }

  private runPan() {
    cancelAnimationFrame(this.panFrame)
    this.panFrame = 0
    const [dx, dy] = this.waitingPan
    this.waitingPan = [0, 0]
    const { viewport } = this.session.editor
    const view = viewport.get()
    if (dx !== 0 || dy !== 0) viewport.set({ ...view, panX: view.panX + dx, panY: view.panY + dy })
  }

  private runDragStep() {
    cancelAnimationFrame(this.dragFrame)
    this.dragFrame = 0
    const pointer = this.waitingPointer
    this.waitingPointer = null
    const { isDragging, dragStart } = this.state
    const point = pointer && this.pointAt(pointer)
    if (!point || !isDragging || !dragStart) return
    const delta = minus(point, dragStart)
    if (this.threshold !== null) {
      if (Math.hypot(...delta) < this.threshold * this.metresPerPixel()) return
      this.threshold = null
    }
    this.hasDragged = true
    this.dragTo(point, delta, pointer)
    this.dispatch({ type: 'UPDATE_DRAG', current: point })
  }

  private dragTo(point: Point, delta: Point, pointer: Pointer) {
    const { dragTarget: target, overlays } = this.state
    switch (target?.type) {
      case 'feature':
        this.moveShapes(target.id, point, pointer)
        break
      case 'point': {
        const { featureId, pointIndex } = target
        const { press, vertex } = this.anchor ?? {}
        const isHeld = isCtrl(pointer) && press && vertex
        const newPosition = isHeld ? plus(vertex, onOneAxis(minus(point, press))) : point
        this.dispatch({ type: 'MOVE_POINT', featureId, pointIndex, newPosition })
        break
      }
      case 'bezier-control': {
        const { type: _, ...handle } = target
        this.dispatch({
          type: 'MOVE_BEZIER_CONTROL',
          ...handle,
          newPosition: point,
          breakConstraint: pointer.shiftKey,
          snapAngle: pointer.ctrlKey || pointer.metaKey,
        })
        break
      }
      case 'overlay': {
        const pair = overlayPairs.find(ids => ids.includes(target.id)) ?? [target.id]
        const overlayIds = pair.filter(id => overlays.some(overlay => overlay.id === id))
        this.dispatch({ type: 'MOVE_OVERLAY', overlayIds, deltaX: delta[0], deltaY: delta[1] })
      }
    }
  }

  private moveShapes(pressedId: string, point: Point, pointer: Pointer) {
    this.hasMoved = true
    if (!this.anchor) return
    const whole = minus(point, this.anchor.press)
    const displacement = isCtrl(pointer) ? onOneAxis(whole) : whole
    const [deltaX, deltaY] = minus(displacement, this.anchor.applied)
    this.anchor.applied = displacement
    if (deltaX === 0 && deltaY === 0) return
    const ids = selectedIds(this.state.selection)
    this.dispatch(
      ids.length > 1
        ? { type: 'MOVE_FEATURES', featureIds: ids, deltaX, deltaY }
        : { type: 'MOVE_FEATURE', featureId: pressedId, deltaX, deltaY },
    )
  }

  /** A button went up; another one does not end the drag. */
  release(pointer?: Pointer) {
    if (pointer && this.isHeld(pointer)) return
    if (this.layoutShift) this.finishLayoutShift(this.layoutShift.total)
    else this.finishDrag()
  }

  leave() {
    this.release()
    this.session.pointerMarks.set({ rubberBand: null, insertion: null })
  }

  private finishLayoutShift([x, y]: Point) {
    this.layoutShift = null
    const { inputs, shapesShift } = this.session
    if (x !== 0 || y !== 0) {
      const featureIds = this.state.features.map(({ id }) => id)
      this.dispatch({ type: 'MOVE_FEATURES', featureIds, deltaX: x, deltaY: y })
      inputs.get().onShapesMoved?.({ x, y })
    }
    shapesShift.set(null)
  }

  private finishDrag() {
    if (!this.state.isDragging) return
    // The last move may still wait for its frame, and the shape belongs where it was let go.
    this.runPan()
    this.runDragStep()
    this.panFrom = null
    const { dragTarget, selection } = this.state
    if (dragTarget?.type === 'feature' && !this.hasMoved && selection.type === 'features') {
      const wasOneOfSeveral = this.idsAtPress.length > 1 && this.idsAtPress.includes(dragTarget.id)
      if (wasOneOfSeveral) this.dispatch({ type: 'SELECT_FEATURE', featureId: dragTarget.id })
    }
    this.threshold = null
    this.anchor = null
    this.dispatch({ type: 'END_DRAG' })
  }

  /** `detail` counts the clicks of a double click. */
  click(pointer: Pointer & { detail: number }) {
    const { activeTool, dragType } = this.state
    if (pointer.detail > 1 || pointer.button !== 0 || dragType || this.hasDragged) return
    const point = this.pointAt(pointer)
    if (!point) return
    if (activeTool === 'magicWand') {
      const { canvasSize } = this.session.editor
      const inside = (value: number) => Math.min(canvasSize, Math.max(0, value))
      const { isTracing } = this.session.drawing.get().wand
      if (!isTracing) this.session.trace.current?.([inside(point[0]), inside(point[1])])
    } else if (activeTool === 'spline') {
      placePoint(this.session, point, this.reach(10))
    }
  }

  doubleClick() {
    finishShape(this.session)
  }
}
