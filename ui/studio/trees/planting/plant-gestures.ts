/**
 * Taps and drags on trees and rocks. They are taken from the map's element before the map editor
 * sees them; whatever is not about a plant goes on to it.
 */
import type { Point } from '../../../../course/geometry/point'
import { coverageScale } from '../drawn/plant-painter'
import type { PlantDrag, PlantScene, PlantSpot, PlantTap } from '../stored/plant-scene'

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
  /** What a tap does now; null leaves the press to the map. */
  tap(): PlantTap | null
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
  tap: PlantTap
  /** The map gets none of its events. */
  isTaken: boolean
  /** What a drag moves, and the way from the pointer to its middle. */
  held: { plant: PlantSpot; offset: Point; isPicked: boolean } | null
  isDragged: boolean
  isOver: boolean
}

const capturedMouseEvents = ['mousedown', 'mousemove', 'mouseup', 'click', 'dblclick'] as const

/** Returns the end. */
export function handlePlantGestures(element: HTMLElement, view: View): () => void {
  let press: Press | null = null
  const swallow = (event: Event) => event.stopPropagation()

  /** The browser still sends the mouse events of the press, which go where it went. */
  function release(ended: Press) {
    ended.isOver = true
    setTimeout(() => {
      if (press === ended) press = null
    })
  }

  const pressOf = ({ pointerId }: PointerEvent) =>
    press && !press.isOver && press.pointer === pointerId ? press : null

  /** A picked plant before its neighbours. From afar nobody sees another one, and a drag means the map. */
  function hold([x, y]: Point, scale: number): Press['held'] {
    const { picked, plantAt } = view.scene()
    const reach = reachPx / scale
    const already = picked.find(
      plant => Math.hypot(plant.x - x, plant.y - y) <= Math.max(plant.d / 2, reach),
    )
    const plant = already ?? (scale < coverageScale ? null : plantAt(x, y, reach))
    return plant && { plant, offset: [plant.x - x, plant.y - y], isPicked: plant === already }
  }

  function onDown(event: PointerEvent) {
    if (!event.isPrimary) return
    press = null
    const tap = view.tap()
    if (!tap || event.button !== 0 || isMapControlEvent(event)) return
    // A size being typed is meant for what is picked now, not for what this press picks.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    const { point, scale } = view.place(event)
    const held = tap === 'pick' ? hold(point, scale) : null
    press = {
      pointer: event.pointerId,
      from: [event.clientX, event.clientY],
      tap,
      isTaken: held !== null || tap !== 'pick',
      held,
      isDragged: false,
      isOver: false,
    }
    if (!press.isTaken) return
    swallow(event)
    // Let go outside the map, it would otherwise hang on to the pointer.
    element.setPointerCapture(event.pointerId)
  }

  function onMove(event: PointerEvent) {
    const present = pressOf(event)
    if (!present) return
    const { from, held, isTaken } = present
    if (isTaken) swallow(event)
    if (!present.isDragged) {
      const travelled = Math.hypot(event.clientX - from[0], event.clientY - from[1])
      if (travelled <= clickSlopPx) return
      present.isDragged = true
      if (held && !held.isPicked) view.scene().onTap(held.plant.x, held.plant.y, 0, 'pick')
    }
    if (!held) return
    const { plant, offset } = held
    const [x, y] = view.place(event).point
    view.showDrag({ plant, x: x + offset[0], y: y + offset[1] })
  }

  function onUp(event: PointerEvent) {
    const present = pressOf(event)
    if (!present) return
    release(present)
    const { held, isDragged, isTaken, tap } = present
    if (isTaken) swallow(event)
    const { onDrag, onTap } = view.scene()
    const { point, scale } = view.place(event)
    const [x, y] = point
    if (!isDragged) {
      const isToggle = tap === 'pick' && (event.ctrlKey || event.metaKey)
      onTap(x, y, reachPx / scale, isToggle ? 'toggle' : tap)
    } else if (held) {
      const { plant, offset } = held
      view.keepDrag()
      if (!onDrag(x + offset[0], y + offset[1], plant)) view.showDrag(null)
    }
  }

  function onCancel(event: PointerEvent) {
    const present = pressOf(event)
    if (!present) return
    release(present)
    view.showDrag(null)
  }

  const onMouse = (event: Event) => {
    if (press?.isTaken && !(press.tap !== 'pick' && event.type === 'mousemove')) swallow(event)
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
