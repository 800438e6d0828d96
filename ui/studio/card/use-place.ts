import { useQuery } from '@tanstack/react-query'
import { useCallback, useState } from 'react'
import { directoryApi } from '../../frame/api/server'
import { matchRegion } from './match-region'

export type ClubPlace = { country: string; state: string }

export type HeldPlace = ReturnType<typeof usePlace>

const lasting = { staleTime: Number.POSITIVE_INFINITY, meta: { quiet: true } }

/** The country and state of a club, in the directory's spelling as soon as its lists are read. */
export function usePlace(first: () => ClubPlace) {
  const [{ country, state }, setPlace] = useState(first)
  const countries = useQuery({
    queryKey: ['regions', 'countries'],
    queryFn: () => directoryApi.listCountries(),
    ...lasting,
  })
  const inCountry = matchRegion(countries.data?.items ?? [], country)
  const states = useQuery({
    queryKey: ['regions', 'states', inCountry?.code],
    queryFn: () => directoryApi.listStates(inCountry!.code),
    enabled: inCountry !== undefined,
    ...lasting,
  })
  const inState = matchRegion(states.data?.items ?? [], state)
  return {
    place: { country: inCountry?.name ?? country, state: inState?.name ?? state },
    onPlaceChange: useCallback(
      (change: Partial<ClubPlace>) => setPlace(before => ({ ...before, ...change })),
      [],
    ),
    countries,
    inCountry,
    states,
    inState,
  }
}
