/**
 * Taps and drags on trees and rocks. They are taken from the map's element before the map editor
 * sees them; whatever is not about a plant goes on to it.
 */
import type { Point } from '../../../../course/geometry/point'
import { coverageScale } from '../drawn/plant-painter'
import type { PlantDrag, PlantScene, PlantSpot, PlantTap } from '../stored/plant-scene'

/** Wider, it would take trees that nobody pressed: in a wood, free ground is never far from one. */
const reachPx = 6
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
  /** The map pans by its drag, but draws nothing by its click. */
  isPlanting: boolean
  /**
   * What a drag moves, the way from the pointer to its middle, and whether it was picked before.
   * The map gets none of its events.
   */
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

  /** What is picked comes before its neighbours. */
  function hold([x, y]: Point, scale: number): Press['held'] {
    const { picked, plantAt } = view.scene()
    const reach = reachPx / scale
    const already = picked.find(
      plant => Math.hypot(plant.x - x, plant.y - y) <= Math.max(plant.d / 2, reach),
    )
    const plant = already ?? plantAt(x, y, reach)
    // From afar nobody sees a single tree, and a drag there means the map.
    const isUnseen = !already && plant?.kind === 'tree' && scale < coverageScale
    if (!plant || isUnseen) return null
    return { plant, offset: [plant.x - x, plant.y - y], isPicked: plant === already }
  }

  function onDown(event: PointerEvent) {
    if (!event.isPrimary) return
    press = null
    const tool = view.tap()
    if (!tool || event.button !== 0 || isMapControlEvent(event)) return
    // A size being typed is meant for what is picked now, not for what this press picks.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    const { point, scale } = view.place(event)
    const tap = tool === 'pick' && (event.ctrlKey || event.metaKey) ? 'toggle' : tool
    const held = tool === 'pick' ? hold(point, scale) : null
    if (held && !held.isPicked) view.scene().onTap(...point, reachPx / scale, tap)
    press = {
      pointer: event.pointerId,
      from: [event.clientX, event.clientY],
      tap,
      isPlanting: tool !== 'pick',
      held,
      isDragged: false,
      isOver: false,
    }
    if (!held) return
    swallow(event)
    // Let go outside the map, it would otherwise hang on to the pointer.
    element.setPointerCapture(event.pointerId)
  }

  function onMove(event: PointerEvent) {
    const present = pressOf(event)
    if (!present) return
    const { from, held } = present
    if (held) swallow(event)
    present.isDragged ||= Math.hypot(event.clientX - from[0], event.clientY - from[1]) > clickSlopPx
    if (!held || !present.isDragged) return
    const [x, y] = view.place(event).point
    view.showDrag({ plant: held.plant, x: x + held.offset[0], y: y + held.offset[1] })
  }

  function onUp(event: PointerEvent) {
    const present = pressOf(event)
    if (!present) return
    release(present)
    const { held, isDragged, tap } = present
    if (held) swallow(event)
    const { onDrag, onTap } = view.scene()
    const { point, scale } = view.place(event)
    if (held && isDragged) {
      const { plant, offset } = held
      view.keepDrag()
      if (!onDrag(point[0] + offset[0], point[1] + offset[1], plant)) view.showDrag(null)
    } else if (!isDragged && (!held || held.isPicked)) {
      // From afar, others stand within a pixel of the picked one that Ctrl takes off.
      const [x, y] = tap === 'toggle' && held ? [held.plant.x, held.plant.y] : point
      onTap(x, y, reachPx / scale, tap)
    }
  }

  function onCancel(event: PointerEvent) {
    const present = pressOf(event)
    if (!present) return
    release(present)
    view.showDrag(null)
  }

  const onMouse = (event: Event) => {
    if (press?.held || (press?.isPlanting && event.type.endsWith('click'))) swallow(event)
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
