/**
 * Taps and drags on trees and rocks. They are taken from the map's element before the map editor
 * sees them; whatever is not about a plant goes on to it.
 */
import type { Point } from '../../../../course/geometry/point'
import type { PlantDrag, PlantScene, PlantSpot, PlantTap } from '../stored/plant-scene'

const reachPx = 22
/** Pixels a metre, below which nobody sees single trees: a drag takes none, unless it was picked. */
const crownsShowAt = 0.5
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
  /** What is held, and the way from the pointer to its middle. */
  held: { plant: PlantSpot; offset: Point } | null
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

  function hold(point: Point, reach: number): Press['held'] {
    const { picked, plantAt, onTap } = view.scene()
    // A neighbour of a picked plant is picked like any other.
    const near = plantAt(...point, reach)
    const already = picked.find(({ x, y, d }) =>
      near
        ? x === near.x && y === near.y
        : Math.hypot(x - point[0], y - point[1]) <= Math.max(d / 2, reach),
    )
    const plant = already ?? near
    if (!plant || (!already && reachPx / reach < crownsShowAt)) return null
    if (!already) onTap(...point, reach, 'pick')
    return { plant, offset: [plant.x - point[0], plant.y - point[1]] }
  }

  function onDown(event: PointerEvent) {
    if (!event.isPrimary) return
    press = null
    const wanted = view.tap()
    if (!wanted || event.button !== 0 || isMapControlEvent(event)) return
    // A size being typed is meant for what is picked now, not for what this press picks.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    const { point, scale } = view.place(event)
    const reach = reachPx / scale
    const tap = wanted === 'pick' && (event.ctrlKey || event.metaKey) ? 'toggle' : wanted
    const held = tap === 'pick' ? hold(point, reach) : null
    const isBeside =
      tap === 'pick' ? !held : tap === 'toggle' && !view.scene().plantAt(...point, reach)
    press = {
      pointer: event.pointerId,
      from: [event.clientX, event.clientY],
      tap,
      isTaken: !isBeside,
      held,
      isDragged: false,
      isOver: false,
    }
    if (!press.isTaken) return
    swallow(event)
    // Let go outside the map, it would otherwise hang on to the pointer.
    element.setPointerCapture(event.pointerId)
  }

  const travelled = ({ clientX, clientY }: PointerEvent, { from }: Press) =>
    Math.hypot(clientX - from[0], clientY - from[1])

  function onMove(event: PointerEvent) {
    const present = pressOf(event)
    if (!present?.isTaken) return
    swallow(event)
    const { held } = present
    present.isDragged ||= travelled(event, present) > clickSlopPx
    if (!held || !present.isDragged) return
    const [x, y] = view.place(event).point
    view.showDrag({ plant: held.plant, x: x + held.offset[0], y: y + held.offset[1] })
  }

  function onUp(event: PointerEvent) {
    const present = pressOf(event)
    if (!present) return
    release(present)
    const { held, isDragged, isTaken, tap } = present
    if (isTaken) swallow(event)
    const { point, scale } = view.place(event)
    if (held) {
      const { plant, offset } = held
      view.keepDrag()
      const moved =
        isDragged && view.scene().onDrag(point[0] + offset[0], point[1] + offset[1], plant)
      if (!moved) view.showDrag(null)
    } else if (travelled(event, present) <= clickSlopPx) {
      view.scene().onTap(...point, reachPx / scale, tap)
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
