import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { MapView } from './map-view'
import type { MapSize, MapViewKeeper } from './map-view-keeper'

const settleDelayMs = 120
const settleMaxMs = 400

/** How far a layer reaches beyond each edge of the map, as a part of its size. */
const layerMargin = 0.25
const mostStretched = 1.5

/**
 * Moves the two layers of a map with its view, once a frame and without React. Between two
 * layouts the browser only pushes and stretches what it has drawn. The imagery is laid out anew
 * as soon as it is stretched too far. The content may be heavy, so it waits for the settled view,
 * which this returns: the live view once it has come to rest.
 */
export function useMapMotion(
  keeper: MapViewKeeper,
  layers: {
    imagery: RefObject<HTMLElement | null>
    imageryGroup: RefObject<SVGGElement | null>
    content: RefObject<HTMLElement | null>
  },
  onFrame: (view: MapView) => void,
): { settled: MapView; settleNow(): void } {
  const [settled, setSettled] = useState(() => keeper.view.get())
  const latest = useRef({ settled, onFrame })
  const laidImagery = useRef<MapView | null>(null)
  const frame = useRef(0)

  const place = useRef(() => {
    const live = keeper.view.get()
    const { settled } = latest.current
    const laid = laidImagery.current
    if (!laid || live === settled || !stillServes(laid, live, keeper.size)) {
      const transform = `translate(${live.panX} ${live.panY}) scale(${live.zoom})`
      layers.imageryGroup.current?.setAttribute('transform', transform)
      laidImagery.current = live
    }
    push(layers.imagery.current, laidImagery.current!, live)
    push(layers.content.current, settled, live)
  }).current

  // Before the browser paints, so that a new layout never shows under the old stretch.
  useLayoutEffect(() => {
    latest.current = { settled, onFrame }
    place()
  })

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    let differsSince: number | null = null
    const show = () => {
      frame.current = 0
      const live = keeper.view.get()
      place()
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

/** Where a layer laid out for one view lies in another. */
function offsetOf(laid: MapView, live: MapView) {
  const stretch = live.zoom / laid.zoom
  return {
    stretch,
    x: live.panX - laid.panX * stretch,
    y: live.panY - laid.panY * stretch,
  }
}

function push(layer: HTMLElement | null, laid: MapView, live: MapView) {
  const { stretch, x, y } = offsetOf(laid, live)
  const transform = laid === live ? 'none' : `matrix(${stretch}, 0, 0, ${stretch}, ${x}, ${y})`
  layer?.style.setProperty('transform', transform)
}

function stillServes(laid: MapView, live: MapView, { width, height }: MapSize): boolean {
  const { stretch, x, y } = offsetOf(laid, live)
  const covers = (offset: number, size: number) =>
    offset - stretch * size * layerMargin <= 0 &&
    offset + stretch * size * (1 + layerMargin) >= size
  return stretch <= mostStretched && covers(x, width) && covers(y, height)
}
