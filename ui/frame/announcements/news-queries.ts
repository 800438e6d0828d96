import { useQuery } from '@tanstack/react-query'
import { announcementsApi } from '../api/announcements'
import { releaseNotesApi } from '../api/release-notes'
import type { ReleaseNoteProduct } from '../api/types/release-notes'

export const useAnnouncements = (app: 'desktop' | 'web') =>
  useQuery({
    queryKey: ['announcements', app],
    queryFn: () => announcementsApi.list(app),
    staleTime: 60_000,
    refetchInterval: 300_000,
  })

export const useReleaseNotes = (product: ReleaseNoteProduct = 'game') =>
  useQuery({
    queryKey: ['releaseNotes', product],
    queryFn: () => releaseNotesApi.list(product),
    staleTime: 300_000,
  })
