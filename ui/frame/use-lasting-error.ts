import { useState } from 'react'

/** Why a read failed, also while it is made again: a page must not fall back to loading for that. */
export function useLastingError(error: Error | null, isMadeAgain: boolean): Error | null {
  const [last, setLast] = useState(error)
  if (error && error !== last) setLast(error)
  return error ?? (isMadeAgain ? last : null)
}
