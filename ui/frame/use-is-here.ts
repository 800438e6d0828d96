import { useEffect, useRef } from 'react'

/** For the end of a request: whether the page that made it is still open. */
export function useIsHere() {
  const isHere = useRef(false)
  useEffect(() => {
    isHere.current = true
    return () => {
      isHere.current = false
    }
  }, [])
  return isHere
}
