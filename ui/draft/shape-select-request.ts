/** Lets a list of changes ask for a shape on the map, which may not even be open yet. */
import { useEffect, useRef } from 'react'

const requestEvent = 'studio:select-shape'

let wanted: string | null = null

/** A later request takes the place of one that no map has answered. */
export function requestShapeSelect(featureId: string) {
  wanted = featureId
  dispatchEvent(new Event(requestEvent))
}

const retryMs = 100
/** A map that has not opened by then, or has locked the shape, will not select it any more. */
const mostTries = 100

/** Selects what was asked for once it is among the features, and `select` has done it. */
export function useShapeSelectRequest(
  features: readonly { id: string }[],
  /** False when the map has not selected it. */
  select: (featureId: string) => boolean,
) {
  const latest = useRef(select)
  useEffect(() => {
    latest.current = select
  })
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    let tries = 0
    const answer = () => {
      const id = wanted
      if (id === null || !features.some(feature => feature.id === id)) return
      if (latest.current(id) || ++tries >= mostTries) wanted = null
      else timer = setTimeout(answer, retryMs)
    }
    const answerSoon = () => {
      clearTimeout(timer)
      tries = 0
      // The press that asked is still under way, and would end the selection again.
      timer = setTimeout(answer)
    }
    answerSoon()
    addEventListener(requestEvent, answerSoon)
    return () => {
      clearTimeout(timer)
      removeEventListener(requestEvent, answerSoon)
    }
  }, [features])
}
