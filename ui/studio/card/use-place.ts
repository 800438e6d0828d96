import { useCallback, useState } from 'react'

export type ClubPlace = { country: string; state: string }

export type HeldPlace = {
  place: ClubPlace
  onCountryChange(country: string): void
  onStateChange(state: string): void
}

/** The country and state of a town picker, which may set one right after the other. */
export function usePlace(first: () => ClubPlace): HeldPlace {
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
