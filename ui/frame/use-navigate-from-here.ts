import { useCallback } from 'react'
import { type NavigateOptions, useNavigate } from 'react-router'
import { useIsHere } from './use-is-here'

/** Goes on to another page at the end of a request, unless the player has left the page meanwhile. */
export function useNavigateFromHere() {
  const navigate = useNavigate()
  const isHere = useIsHere()
  return useCallback(
    (to: string, options?: NavigateOptions) => {
      if (isHere.current) void navigate(to, options)
    },
    [navigate, isHere],
  )
}
