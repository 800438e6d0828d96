import { useEffect } from 'react'
import type { Point } from '../../../course/geometry/point'
import type { EditorSession } from '../editor-session'
import type { MapGestures } from './map-gestures'
import { toView, wheelFactor, zoomedAbout } from './viewport'

/** The wheel zooms about the pointer, once for each frame however many notches it turns. */
export function useWheelZoom({ surface, editor }: EditorSession, gestures: MapGestures) {
  useEffect(() => {
    const element = surface.current
    if (!element) return
    const { viewport } = editor
    let steps = 0
    let centre: Point = [0, 0]
    let frame = 0
    const zoom = () => {
      const turned = steps
      frame = 0
      steps = 0
      if (turned !== 0) viewport.set(zoomedAbout(viewport.get(), centre, wheelFactor(turned)))
    }
    const turn = (event: WheelEvent) => {
      event.preventDefault()
      const point = gestures.pointAt(event)
      if (!point) return
      steps += event.deltaY > 0 ? 1 : -1
      centre = toView(viewport.get(), point)
      frame ||= requestAnimationFrame(zoom)
    }
    // React's own listener could not keep the page from scrolling.
    element.addEventListener('wheel', turn, { passive: false })
    return () => {
      element.removeEventListener('wheel', turn)
      cancelAnimationFrame(frame)
    }
  }, [surface, editor, gestures])
}
