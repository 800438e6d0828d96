import { useEffect, useLayoutEffect, useRef } from 'react'
import { useLocation } from 'react-router'
import { useUnsavedGuard } from './unsaved-changes'

const placeInHistory = (): number => history.state?.idx ?? 0

let hearFirst: ((event: PopStateEvent) => void) | null = null

/** To be called before the router is there: whoever listens first can keep the others from hearing. */
export function listenBeforeRouter() {
  addEventListener('popstate', event => hearFirst?.(event))
}

/**
 * Has the browser's Back and Forward ask as the page's links do. Both have already happened when the page
 * hears of them, so that it returns first, and goes on when the player says so.
 */
export function useAskBeforeBack() {
  const { wouldLose, confirmLeave } = useUnsavedGuard()
  const location = useLocation()
  const here = useRef(placeInHistory())
  // biome-ignore lint/correctness/useExhaustiveDependencies: each location has a place of its own
  useLayoutEffect(() => {
    here.current = placeInHistory()
  }, [location])
  useEffect(() => {
    let isReturning = false
    hearFirst = async event => {
      if (isReturning) {
        isReturning = false
        event.stopImmediatePropagation()
        return
      }
      const steps = placeInHistory() - here.current
      if (steps === 0 || !wouldLose(window.location.pathname)) return
      event.stopImmediatePropagation()
      isReturning = true
      history.go(-steps)
      if (await confirmLeave()) history.go(steps)
    }
    return () => {
      hearFirst = null
    }
  }, [wouldLose, confirmLeave])
}
