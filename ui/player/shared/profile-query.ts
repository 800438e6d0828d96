/*
 * Reads the player's own profile through one cached query, fresh for a minute, and derives the
 * bag's club labels from that same cache entry.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { profileApi } from '../../frame/api/server'
import { type BagLabels, bagLabelMap } from './bag'

export const profileKey = ['profile']

export const useProfile = () =>
  useQuery({ queryKey: profileKey, queryFn: () => profileApi.getMine(), staleTime: 60_000 })

export function useBagLabels(): BagLabels {
  const entries = useProfile().data?.user.bagEntries
  return useMemo(() => bagLabelMap(entries), [entries])
}
