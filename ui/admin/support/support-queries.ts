/** Support in the page's cache. Whatever is written makes all of it stale. */
import { useQuery } from '@tanstack/react-query'
import type { SupportStatus } from '../../../server/types/support'
import { supportApi } from '../../frame/api/server'

export const supportKey = ['support', 'admin']
export const supportListsKey = [...supportKey, 'list']
export const supportThreadsKey = [...supportKey, 'thread']
export const supportThreadKey = (id: string) => [...supportThreadsKey, id]
export const supportSettingsKey = [...supportKey, 'settings']
export const draftProgressKey = [...supportKey, 'draftProgress']

const pollMs = 60_000
const draftingPollMs = 2000

export type StatusFilter = SupportStatus | 'all'

/** Read by the badge of the tab and by the inbox. */
export const useSupportSummary = () =>
  useQuery({
    queryKey: [...supportKey, 'summary'],
    queryFn: () => supportApi.adminSummary(),
    refetchInterval: pollMs,
  })

export const useSupportList = (status: StatusFilter, search: string) =>
  useQuery({
    queryKey: [...supportListsKey, status, search],
    queryFn: () =>
      supportApi.adminList({ status: status === 'all' ? undefined : status, q: search }),
    refetchInterval: pollMs,
  })

export const useSupportThread = (id: string | null) =>
  useQuery({
    queryKey: supportThreadKey(id ?? ''),
    queryFn: () => supportApi.adminGet(id!),
    enabled: id !== null,
  })

export const useReplyTemplates = () =>
  useQuery({
    queryKey: [...supportKey, 'templates'],
    queryFn: () => supportApi.adminTemplates(),
  })

export const useSupportSettings = () =>
  useQuery({ queryKey: supportSettingsKey, queryFn: () => supportApi.adminSettings() })

export const useDraftProgress = () =>
  useQuery({
    queryKey: draftProgressKey,
    queryFn: () => supportApi.adminDraftProgress(),
    refetchInterval: query => (query.state.data?.running ? draftingPollMs : false),
  })
