import { useEffect, useState } from 'react'
import type { HoleElement } from '../../../course/draft/card/hole-edits'
import type { LatLon } from '../../../server/types/place'

type ScreenPlace = { clientX: number; clientY: number }
export type DraggedElement = { key: string; at: LatLon }

/** A press that travels less selects, and moves nothing. */
const slackPx = 4

/** A marker stays under the pointer at the place where it was taken. */
function createMarkerDrag(show: (dragged: DraggedElement | null) => void) {
  let held: { element: HoleElement; from: ScreenPlace; grab: LatLon | null } | null = null
  let dragged: DraggedElement | null = null
  const release = () => {
    const moved = dragged
    held = null
    dragged = null
    if (moved) show(null)
    return moved
  }
  return {
    start(element: HoleElement, { clientX, clientY }: ScreenPlace) {
      held = { element, from: { clientX, clientY }, grab: null }
    },
    /** Told of every press on the map, after `start`; false when it was on no marker. */
    takeHold(at: LatLon): boolean {
      if (held) held.grab = at
      return held !== null
    },
    move(at: LatLon, { clientX, clientY }: ScreenPlace) {
      if (!held) return
      held.grab ??= at
      const { element, from, grab } = held
      const travel = Math.hypot(clientX - from.clientX, clientY - from.clientY)
      if (!dragged && travel < slackPx) return
      const [east, north] = [at.lon - grab.lon, at.lat - grab.lat]
      const place = { lon: element.lon + east, lat: element.lat + north }
      dragged = { key: element.key, at: place }
      show(dragged)
    },
    /** What was moved, and where to. */
    release,
  }
}

/** What is dragged goes into the draft once it is let go. */
export function useMarkerDrag() {
  const [dragged, setDragged] = useState<DraggedElement | null>(null)
  const [drag] = useState(() => createMarkerDrag(setDragged))
  useEffect(() => {
    // The end of a drag under way would undo an undo by key.
    const release = ({ ctrlKey, metaKey }: KeyboardEvent) => {
      if (ctrlKey || metaKey) drag.release()
    }
    addEventListener('keydown', release, true)
    return () => removeEventListener('keydown', release, true)
  }, [drag])
  return { drag, dragged }
}
