import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import {
  type HoleMapBox,
  isSameView,
  isZoomedIn,
  type MapPoint,
  mapPointAt,
  metresPerPixel,
  moveView,
  zoomAbout,
} from './hole-map-view'

const pixelsUntilMeasured = 640

/** The part of the map on screen, which the player moves by wheel, drag and pinch. */
export function useMapView(drawing: RefObject<SVGSVGElement | null>, fitted: HoleMapBox) {
  const [zoomed, setZoomed] = useState({ view: fitted, fitted })
  const [size, setSize] = useState<{ width: number; height: number } | null>(null)
  const pointers = useRef(new Map<number, MapPoint>())
  // A new shot may lie outside what was fitted before.
  const view = isSameView(zoomed.fitted, fitted) ? zoomed.view : fitted

  const change = useCallback(
    (next: (view: HoleMapBox) => HoleMapBox) =>
      setZoomed(before => ({
        view: next(isSameView(before.fitted, fitted) ? before.view : fitted),
        fitted,
      })),
    [fitted],
  )

  /** The place of the drawing on screen; nothing while it has no size. */
  const boxOf = useCallback(() => {
    const box = drawing.current?.getBoundingClientRect()
    return box && box.width > 0 && box.height > 0 ? box : null
  }, [drawing])

  useLayoutEffect(() => {
    const element = drawing.current
    if (!element) return
    const measure = () =>
      setSize(before => {
        const box = boxOf()
        return box?.width === before?.width && box?.height === before?.height ? before : box
      })
    // Before the first paint, which else would lack the ground.
    measure()
    const sizes = new ResizeObserver(measure)
    sizes.observe(element)
    return () => sizes.disconnect()
  }, [drawing, boxOf])

  useEffect(() => {
    const element = drawing.current
    if (!element) return
    function turn(event: WheelEvent) {
      if (!event.ctrlKey && !event.metaKey) return
      event.preventDefault()
      const box = boxOf()
      if (!box) return
      const factor = Math.exp(-0.01 * Math.max(-50, Math.min(50, event.deltaY)))
      const pointer = { x: event.clientX, y: event.clientY }
      change(now => zoomAbout(now, fitted, factor, mapPointAt(now, box, pointer)))
    }
    // React's own listeners cannot keep the page from zooming.
    element.addEventListener('wheel', turn, { passive: false })
    return () => element.removeEventListener('wheel', turn)
  }, [drawing, boxOf, change, fitted])

  function movePointer(event: React.PointerEvent) {
    const from = pointers.current.get(event.pointerId)
    const box = boxOf()
    if (!from) return
    const to = { x: event.clientX, y: event.clientY }
    const other = [...pointers.current].find(([id]) => id !== event.pointerId)?.[1]
    pointers.current.set(event.pointerId, to)
    if (!box) return
    const pan = (now: HoleMapBox, start: MapPoint, end: MapPoint) => {
      const scale = metresPerPixel(now, box)
      return moveView(now, fitted, {
        x: (start.x - end.x) * scale,
        y: (start.y - end.y) * scale,
      })
    }
    if (!other) {
      change(now => (isZoomedIn(now, fitted) ? pan(now, from, to) : now))
      return
    }
    const apart = Math.hypot(from.x - other.x, from.y - other.y)
    if (apart === 0) return
    const factor = Math.hypot(to.x - other.x, to.y - other.y) / apart
    const between = ({ x, y }: MapPoint) => ({ x: (x + other.x) / 2, y: (y + other.y) / 2 })
    change(now => {
      const about = mapPointAt(now, box, between(from))
      return pan(zoomAbout(now, fitted, factor, about), between(from), between(to))
    })
  }

  const forgetPointer = (event: React.PointerEvent) => pointers.current.delete(event.pointerId)

  return {
    /** Null until the drawing is on screen. */
    size,
    view,
    change,
    /** Keeps marks as large on screen as they are at the fitted view. */
    scale: size
      ? metresPerPixel(view, size)
      : Math.max(view.width, view.height) / pixelsUntilMeasured,
    handlers: {
      onPointerDown(event: React.PointerEvent) {
        pointers.current.set(event.pointerId, { x: event.clientX, y: event.clientY })
        event.currentTarget.setPointerCapture(event.pointerId)
      },
      onPointerMove: movePointer,
      onPointerUp: forgetPointer,
      onPointerCancel: forgetPointer,
    },
  }
}
