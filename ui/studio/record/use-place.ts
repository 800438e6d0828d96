import { useCallback, useState } from 'react'

export type FoundPlace = { country: string; state: string }

/** The country and state of a town picker, which may set one right after the other. */
export function usePlace(first: () => FoundPlace) {
  const [place, setPlace] = useState(first)
  const onCountryChange = useCallback(
    (country: string) => setPlace(before => ({ ...before, country })),
    [],
  )
  const onStateChange = useCallback(
    (state: string) => setPlace(before => ({ ...before, state })),
    [],
  )
  return { place, onCountryChange, onStateChange }
}
