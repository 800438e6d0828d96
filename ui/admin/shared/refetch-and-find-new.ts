import type { UseQueryResult } from '@tanstack/react-query'

type List<Data> = Pick<UseQueryResult<Data>, 'data' | 'refetch'>

/** What a write has made though its answer was lost: its list, read again, holds one more like it. */
export async function refetchAndFindNew<Data, Item extends { id: string }>(
  { data: known, refetch }: List<Data>,
  itemsOf: (data: Data) => readonly Item[] | undefined,
  isIt: (item: Item) => boolean,
): Promise<Item | undefined> {
  // All would look new.
  if (!known) return undefined
  const ids = new Set(itemsOf(known)?.map(({ id }) => id))
  const { data: now } = await refetch({ throwOnError: true })
  return now && itemsOf(now)?.find(item => !ids.has(item.id) && isIt(item))
}
