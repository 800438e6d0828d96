/**
 * Taps and drags on trees and rocks. They are taken from the map's element before the map editor
 * sees them; whatever is not about a plant goes on to it.
 */
import type { Point } from '../../../course/geometry/point'
import type { PlantDrag, PlantScene, PlantSpot } from './plant-scene'

const reachPx = 22
/** A press that travels no farther is a tap. */
const clickSlopPx = 8

const controls =
  'button, a, input, select, textarea, label, [role=button], [role=toolbar], [role=menu], ' +
  '[role=dialog], [role=listbox], [contenteditable=true], [data-map-control]'

export const isMapControlEvent = ({ target }: Event): boolean =>
  target instanceof Element && target.closest(controls) !== null

type View = {
  scene(): PlantScene
  /** Pixels of the screen to canvas metres. */
  place(event: PointerEvent): { point: Point; scale: number }
  /** A drag while it lasts, and null when there is nothing to show of it any more. */
  showDrag(drag: PlantDrag | null): void
  /** It shows where it was let go, until the draft has the plant there. */
  keepDrag(): void
}

type Press = {
  pointer: number
  from: Point
  /** None while the map has the press. */
  plant: PlantSpot | null
  /** From the pointer to the plant's middle. */
  offset: Point
  isDragged: boolean
}

const capturedMouseEvents = ['mousedown', 'mousemove', 'mouseup', 'click', 'dblclick'] as const

/** Returns the end. */
export function takePlantGestures(element: HTMLElement, view: View): () => void {
  let press: Press | null = null
  /** The browser sends mouse events after those of the pointer. */
  let isSwallowing = false

  const isPlacing = () => view.scene().mode === 'placing'
  const swallow = (event: Event) => event.stopPropagation()

  function letGo() {
    press = null
    setTimeout(() => {
      if (!press) isSwallowing = false
    })
  }

  function onDown(event: PointerEvent) {
    if (!view.scene().mode || event.button !== 0 || !event.isPrimary || isMapControlEvent(event)) {
      return
    }
    // A size being typed is meant for what is picked now, not for what this press picks.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    const { mode, picked, plantAt, onTap } = view.scene()
    const { point, scale } = view.place(event)
    const reach = reachPx / scale
    const from: Point = [event.clientX, event.clientY]
    press = { pointer: event.pointerId, from, plant: null, offset: [0, 0], isDragged: false }
    isSwallowing = false
    if (mode === 'picking') {
      const held = picked.find(
        ({ x, y, d }) => Math.hypot(x - point[0], y - point[1]) <= Math.max(d / 2, reach),
      )
      const plant = held ?? plantAt(...point, reach)
      if (!plant) return
      if (!held) onTap(...point, reach)
      press.plant = plant
      press.offset = [plant.x - point[0], plant.y - point[1]]
    }
    isSwallowing = true
    // Let go outside the map, it would otherwise hang on to the pointer.
    element.setPointerCapture(event.pointerId)
    swallow(event)
  }

  const travelled = ({ clientX, clientY }: PointerEvent, { from }: Press) =>
    Math.hypot(clientX - from[0], clientY - from[1])

  function onMove(event: PointerEvent) {
    if (!press || press.pointer !== event.pointerId || !isSwallowing) return
    swallow(event)
    const { plant, offset } = press
    press.isDragged ||= travelled(event, press) > clickSlopPx
    if (!plant || !press.isDragged) return
    const [x, y] = view.place(event).point
    view.showDrag({ plant, x: x + offset[0], y: y + offset[1] })
  }

  function onUp(event: PointerEvent) {
    if (!press || press.pointer !== event.pointerId) return
    const { plant, offset, isDragged } = press
    if (isSwallowing) swallow(event)
    const { point, scale } = view.place(event)
    if (plant) {
      view.keepDrag()
      const moved =
        isDragged && view.scene().onDrag(point[0] + offset[0], point[1] + offset[1], plant)
      if (!moved) view.showDrag(null)
    } else if (travelled(event, press) <= clickSlopPx) view.scene().onTap(...point, reachPx / scale)
    letGo()
  }

  function onCancel(event: PointerEvent) {
    if (press?.pointer !== event.pointerId) return
    view.showDrag(null)
    letGo()
  }

  const onMouse = (event: Event) => {
    if (isSwallowing && !(isPlacing() && event.type === 'mousemove')) swallow(event)
  }
  const end = new AbortController()
  const options = { capture: true, signal: end.signal }
  element.addEventListener('pointerdown', onDown, options)
  element.addEventListener('pointermove', onMove, options)
  element.addEventListener('pointerup', onUp, options)
  element.addEventListener('pointercancel', onCancel, options)
  for (const type of capturedMouseEvents) element.addEventListener(type, onMouse, options)
  return () => end.abort()
}
