import { useLayoutEffect } from 'react'
import type { EditorSession } from '../editor-session'
import { viewSizes } from './view-sizes'

const settleMs = 180

/** Fits the marks to the map's size and, once it has come to rest, to its zoom. */
export function useViewSizes({ surface, editor, view, sizes }: EditorSession) {
  useLayoutEffect(() => {
    const { viewport } = editor
    const element = surface.current
    if (!element) return
    let zoom = viewport.get().zoom
    let timer = 0
    const measure = () => {
      const { clientWidth, clientHeight } = element
      const next = viewSizes(Math.min(clientWidth, clientHeight), view.extent, zoom)
      if (next.lineWidth !== sizes.get().lineWidth) sizes.set(next)
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    const stop = viewport.subscribe(() => {
      window.clearTimeout(timer)
      timer = window.setTimeout(() => {
        zoom = viewport.get().zoom
        measure()
      }, settleMs)
    })
    return () => {
      observer.disconnect()
      stop()
      window.clearTimeout(timer)
    }
  }, [surface, editor, view, sizes])
}
