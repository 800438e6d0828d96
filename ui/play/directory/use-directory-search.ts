import { keepPreviousData, queryOptions, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useMemo, useState } from 'react'
import type { LatLon } from '../../../server/types/place'
import { directoryQueryKeys } from '../../courses/course-queries'
import { directoryPageSize, directoryStaleMs } from '../../courses/listing-texts'
import { directoryApi } from '../../frame/api/server'
import { useReadPage } from '../../frame/use-read-page'
import { useVisitState } from '../../frame/use-visit-state'
import {
  countFilters,
  type DirectoryRequest,
  type FilterChoices,
  noFilters,
  searchDelay,
  searchFilters,
} from './search-filters'

/** The rows on screen stay this long before they give way to placeholders. */
const busyRestMs = 180

const searchQuery = (request: DirectoryRequest | null) =>
  queryOptions({
    queryKey: directoryQueryKeys.search(request),
    queryFn: async ({ signal }) => {
      const { text, filters, page } = request!
      const paged = { ...filters, offset: page * directoryPageSize }
      const found = await directoryApi.search(text, directoryPageSize, paged, { signal })
      return { ...found, page }
    },
    staleTime: directoryStaleMs,
    // The page itself says what failed.
    meta: { quiet: true },
  })

const nothingAsked = { text: '', choices: noFilters, page: 0, isTurning: false }

/** The search's words, filters and page, and the rows they find. */
export function useDirectorySearch(near: LatLon | null | undefined, isStudio: boolean) {
  const [asked, setAsked] = useVisitState('directory', nothingAsked)
  const { text, choices, page, isTurning } = asked
  const isLocating = near === undefined
  const wanted = useMemo(
    (): DirectoryRequest | null =>
      near === undefined
        ? null
        : { text: text.trim(), filters: searchFilters(choices, near, isStudio), page },
    [text, choices, page, near, isStudio],
  )
  const delayMs = isTurning ? 0 : searchDelay(text, choices)
  const request = useRested(wanted, delayMs)
  const search = useQuery({
    ...searchQuery(request),
    enabled: request !== null,
    placeholderData: keepPreviousData,
  })
  const found = useReadPage(search)
  const { error, isUnread } = found
  const lastPage = Math.max(0, Math.ceil((search.data?.total ?? 0) / directoryPageSize) - 1)
  const isGone = !isUnread && (search.data?.page ?? 0) > lastPage
  const cache = useQueryClient()
  useEffect(() => {
    if (!isGone) return
    // What is kept of the other pages is as old.
    void cache.invalidateQueries({ queryKey: directoryQueryKeys.searches, refetchType: 'none' })
    setAsked(asked => ({ ...asked, page: lastPage, isTurning: true }))
  }, [isGone, lastPage, cache, setAsked])
  const isBusy = !request || isGone || (isUnread && !error)
  const isLongBusy = useLongTrue(isBusy, busyRestMs)
  const filterCount = countFilters(choices)
  return {
    text,
    choices,
    filterCount,
    isSearching: text.trim().length >= 2 || filterCount > 0,
    isFirstPage: page === 0,
    setText: (text: string) => setAsked(({ choices }) => ({ ...nothingAsked, choices, text })),
    setChoices: (next: Partial<FilterChoices>) =>
      setAsked(({ text, choices }) => ({
        ...nothingAsked,
        text,
        choices: { ...choices, ...next },
      })),
    setPage: (page: number) => setAsked(asked => ({ ...asked, page, isTurning: true })),
    /** That of the rows on screen, or the one that could not be read. */
    page: found.page?.page ?? page,
    hits: found.page?.items ?? [],
    total: found.total,
    /** Also from a page that could not be read, to the others of the same search. */
    canTurn: found.page ? found.page.items.length > 0 : isTurning && error !== null,
    error,
    read: search,
    isBusy,
    showPlaceholders: isLocating || isLongBusy,
  }
}

/** The value once it has not changed for so long. Without a delay it is passed on at once. */
function useRested<Value>(value: Value, delayMs: number): Value {
  const [rested, setRested] = useState(value)
  useEffect(() => {
    if (delayMs === 0) {
      setRested(value)
      return
    }
    const timer = setTimeout(() => setRested(value), delayMs)
    return () => clearTimeout(timer)
  }, [value, delayMs])
  return delayMs === 0 ? value : rested
}

function useLongTrue(value: boolean, restMs: number): boolean {
  const [isLong, setLong] = useState(false)
  useEffect(() => {
    if (!value) return
    const timer = setTimeout(() => setLong(true), restMs)
    return () => {
      clearTimeout(timer)
      setLong(false)
    }
  }, [value, restMs])
  return value && isLong
}
