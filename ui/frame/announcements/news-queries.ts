import { keepPreviousData, useQuery } from '@tanstack/react-query'
import type { ReleaseNoteProduct } from '../../../server/types/release-notes'
import { announcementsApi, releaseNotesApi } from '../api/server'
import { serverRefetchInterval } from '../refetch-intervals'

export const useAnnouncements = (app: 'desktop' | 'web') =>
  useQuery({
    queryKey: ['announcements', app],
    queryFn: () => announcementsApi.list(app),
    // They are for everybody, and stay in sight while somebody signs in.
    placeholderData: keepPreviousData,
    staleTime: 60_000,
    refetchInterval: query => serverRefetchInterval(query) || 300_000,
  })

export const useReleaseNotes = (product: ReleaseNoteProduct = 'game') =>
  useQuery({
    queryKey: ['releaseNotes', product],
    queryFn: () => releaseNotesApi.list(product),
    staleTime: 300_000,
  })
