import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { MapView } from './map-view'
import type { MapViewKeeper } from './map-view-keeper'

const settleDelayMs = 120
const settleMaxMs = 400

/**
 * Moves the two layers of a map with its view, once a frame and without React. The imagery is
 * drawn for the live view. The content may be heavy, so it is laid out for the settled view, which
 * this returns, and until the live view comes to rest the whole layer is only pushed and stretched.
 */
export function useMapMotion(
  keeper: MapViewKeeper,
  layers: {
    imagery: RefObject<SVGGElement | null>
    content: RefObject<SVGSVGElement | null>
  },
  onFrame: (view: MapView) => void,
): { settled: MapView; settleNow(): void } {
  const { imagery, content } = layers
  const [settled, setSettled] = useState(() => keeper.view.get())
  const latest = useRef({ settled, onFrame })
  const frame = useRef(0)

  const place = useRef((live: MapView) => {
    imagery.current?.setAttribute(
      'transform',
      `translate(${live.panX} ${live.panY}) scale(${live.zoom})`,
    )
    const { settled } = latest.current
    const stretch = live.zoom / settled.zoom
    const x = live.panX - settled.panX * stretch
    const y = live.panY - settled.panY * stretch
    content.current?.style.setProperty(
      'transform',
      live === settled ? 'none' : `matrix(${stretch}, 0, 0, ${stretch}, ${x}, ${y})`,
    )
  }).current

  // Before the browser paints, so that a new layout never shows under the old stretch.
  useLayoutEffect(() => {
    latest.current = { settled, onFrame }
    place(keeper.view.get())
  })

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    let differsSince: number | null = null
    const show = () => {
      frame.current = 0
      const live = keeper.view.get()
      place(live)
      latest.current.onFrame(live)
      clearTimeout(timer)
      if (live === latest.current.settled) {
        differsSince = null
        return
      }
      const now = performance.now()
      differsSince ??= now
      const wait = Math.max(0, Math.min(settleDelayMs, settleMaxMs - (now - differsSince)))
      timer = setTimeout(() => {
        differsSince = null
        setSettled(keeper.view.get())
      }, wait)
    }
    const unsubscribe = keeper.view.subscribe(() => {
      frame.current ||= requestAnimationFrame(show)
    })
    return () => {
      unsubscribe()
      clearTimeout(timer)
      cancelAnimationFrame(frame.current)
      frame.current = 0
    }
  }, [keeper, place])

  return { settled, settleNow: () => setSettled(keeper.view.get()) }
}
