import { useCallback, useEffect, useRef } from 'react'
import { type NavigateOptions, useNavigate } from 'react-router'

/**
 * Goes on to another page at the end of a request. It may take a while, and whoever has left
 * meanwhile must not be taken away from where they are.
 */
export function useNavigateFromHere() {
  const navigate = useNavigate()
  const isHere = useRef(false)
  useEffect(() => {
    isHere.current = true
    return () => {
      isHere.current = false
    }
  }, [])
  return useCallback(
    (to: string, options?: NavigateOptions) => {
      if (isHere.current) void navigate(to, options)
    },
    [navigate],
  )
}
