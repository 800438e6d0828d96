/** Support in the page's cache. Whatever is written makes all of it stale. */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import type { SupportStatus } from '../../../server/types/support'
import { supportApi } from '../../frame/api/server'
import { serverRefetchInterval } from '../../frame/refetch-intervals'

export const supportKey = ['support', 'admin']
export const supportListsKey = [...supportKey, 'list']
export const supportThreadsKey = [...supportKey, 'thread']
export const supportThreadKey = (id: string) => [...supportThreadsKey, id]
export const supportSettingsKey = [...supportKey, 'settings']
export const supportTemplatesKey = [...supportKey, 'templates']
export const draftProgressKey = [...supportKey, 'draftProgress']

const pollMs = 60_000
const draftingPollMs = 2000

export type StatusFilter = SupportStatus | 'all'

/** Read by the badge of the tab and by the inbox. */
export const useSupportSummary = () =>
  useQuery({
    queryKey: [...supportKey, 'summary'],
    queryFn: () => supportApi.adminSummary(),
    refetchInterval: query => serverRefetchInterval(query) || pollMs,
  })

export const useSupportList = (status: StatusFilter, search: string) =>
  useQuery({
    queryKey: [...supportListsKey, status, search],
    queryFn: () =>
      supportApi.adminList({ status: status === 'all' ? undefined : status, q: search }),
    refetchInterval: query => serverRefetchInterval(query) || pollMs,
    // Colleagues answer the same conversations.
    staleTime: 0,
    // While a search is typed the list stays; another status has other conversations.
    placeholderData: (last, lastQuery) =>
      lastQuery?.queryKey[supportListsKey.length] === status ? last : undefined,
  })

/** Reads the conversation again once the list knows of a later message than it holds. */
export function useSupportThread(id: string | null, lastMessageAt: string | undefined) {
  const thread = useQuery({
    queryKey: supportThreadKey(id ?? ''),
    queryFn: () => supportApi.adminGet(id!),
    enabled: id !== null,
  })
  const { data, refetch } = thread
  const shownAt = data?.messages.at(-1)?.createdAt
  useEffect(() => {
    if (!shownAt || !lastMessageAt) return
    if (Date.parse(shownAt) < Date.parse(lastMessageAt)) void refetch()
  }, [shownAt, lastMessageAt, refetch])
  return thread
}

export const useReplyTemplates = () =>
  useQuery({
    queryKey: supportTemplatesKey,
    queryFn: () => supportApi.adminTemplates(),
  })

export const useSupportSettings = () =>
  useQuery({ queryKey: supportSettingsKey, queryFn: () => supportApi.adminSettings() })

/** Follows the drafting of many replies. When it ends, the drafts are shown. */
export function useDraftProgress() {
  const cache = useQueryClient()
  const progress = useQuery({
    queryKey: draftProgressKey,
    queryFn: () => supportApi.adminDraftProgress(),
    refetchInterval: query =>
      query.state.data?.running ? draftingPollMs : serverRefetchInterval(query),
  })
  const isRunning = progress.data?.running ?? false
  const wasRunning = useRef(false)
  useEffect(() => {
    if (wasRunning.current && !isRunning) {
      void cache.invalidateQueries({ queryKey: supportListsKey })
      void cache.invalidateQueries({ queryKey: supportThreadsKey })
    }
    wasRunning.current = isRunning
  }, [isRunning, cache])
  return progress.data
}
