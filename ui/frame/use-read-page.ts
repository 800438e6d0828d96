import type { UseQueryResult } from '@tanstack/react-query'
import { useState } from 'react'
import { useLastingError } from './use-lasting-error'

/** Not that of an earlier search or page, which is shown meanwhile, once its own could not be read. */
export const ownData = <Data>({
  data,
  isPlaceholderData,
  isFetchedAfterMount,
}: UseQueryResult<Data>) => (isPlaceholderData && isFetchedAfterMount ? undefined : data)

/**
 * One page of a long list. When it can't be read, the length of the list is still known, so that the
 * player can turn to another page.
 */
export function useReadPage<Page extends { total: number }>(read: UseQueryResult<Page>) {
  const { data, isPending, isPlaceholderData, isFetchedAfterMount } = read
  const isUnread = isPending || isPlaceholderData
  const error = useLastingError(read.error, isUnread && isFetchedAfterMount)
  const [latestTotal, keepTotal] = useState(0)
  if (data && data.total !== latestTotal) keepTotal(data.total)
  return {
    /** The one before, while this is read for the first time. */
    page: ownData(read),
    total: data?.total ?? latestTotal,
    isUnread,
    /** Of the last try, which may have been to read it anew. */
    error,
  }
}
