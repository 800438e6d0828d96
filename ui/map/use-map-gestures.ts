import { type MouseEvent, type PointerEvent, useRef } from 'react'
import type { Point } from '../../course/geometry/point'
import type { LatLon } from '../../server/types/place'
import { panBy } from './map-view'
import type { MapViewKeeper } from './map-view-keeper'
import { panDelta } from './pan-speed'

export type MapPointerCallbacks = {
  /** A press of the primary button that hardly travels; any other pans. */
  onTapAt?: (at: LatLon) => void
  /** Told of each press of that button. True when it takes hold of something: then it neither taps nor pans. */
  onPointerDownAt?: (at: LatLon) => boolean
  /** Every move that pans nothing. */
  onPointerMoveAt?: (at: LatLon, event: PointerEvent) => void
  /** Release, leave or cancel. */
  onPointerUpAt?: () => void
  /** Scales pans by the pan speed setting. */
  panSpeed?: boolean
}

const tapSlopPx = 6
const middleButton = 1
const rightButton = 2

export function useMapGestures(
  keeper: MapViewKeeper,
  lonLatAt: (event: PointerEvent) => LatLon | null,
  callbacks: MapPointerCallbacks,
) {
  const { onTapAt, onPointerDownAt, onPointerMoveAt, onPointerUpAt, panSpeed } = callbacks
  const panFrom = useRef<Point | null>(null)
  const press = useRef<{ from: Point; at: LatLon | null } | null>(null)
  const tappedAt = useRef<LatLon | null>(null)

  const release = () => {
    keeper.isPressed = false
    press.current = null
    panFrom.current = null
  }

  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      const { button, clientX, clientY, currentTarget, pointerId } = event
      // A second finger would throw the map back and forth between the two.
      if (!event.isPrimary) return
      if (button === middleButton || button === rightButton) {
        // The browser would begin to scroll by itself.
        event.preventDefault()
        panFrom.current = [clientX, clientY]
        currentTarget.setPointerCapture(pointerId)
        return
      }
      if (button !== 0) return
      keeper.isPressed = true
      keeper.isMovedByUser = true
      const at = lonLatAt(event)
      if (!at || !onPointerDownAt?.(at)) press.current = { from: [clientX, clientY], at }
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      const { clientX, clientY } = event
      if (!event.isPrimary) return
      if (press.current) {
        const { from } = press.current
        if (Math.hypot(clientX - from[0], clientY - from[1]) <= tapSlopPx) return
        panFrom.current = from
        press.current = null
        // Not before: a captured press gives no click to what is drawn on the map.
        event.currentTarget.setPointerCapture(event.pointerId)
      }
      if (panFrom.current) {
        keeper.isMovedByUser = true
        const [x, y] = panFrom.current
        const { dx, dy } = panDelta(clientX - x, clientY - y, 1, panSpeed ? undefined : 1)
        keeper.view.set(panBy(keeper.view.get(), dx, dy))
        panFrom.current = [clientX, clientY]
        return
      }
      const at = onPointerMoveAt && lonLatAt(event)
      if (at) onPointerMoveAt?.(at, event)
    },
    onPointerUp(event: PointerEvent<HTMLElement>) {
      if (!event.isPrimary) return
      tappedAt.current = press.current?.at ?? null
      release()
      onPointerUpAt?.()
    },
    onClick({ detail }: MouseEvent) {
      // The second click of a double click may have begun on a list that has closed over the map.
      if (detail <= 1 && tappedAt.current) onTapAt?.(tappedAt.current)
    },
    onPointerLeave(event: PointerEvent<HTMLElement>) {
      if (!event.isPrimary) return
      release()
      onPointerUpAt?.()
    },
    onPointerCancel(event: PointerEvent<HTMLElement>) {
      if (!event.isPrimary) return
      release()
      onPointerUpAt?.()
    },
  }
}
