import { type QueryClient, useMutation, useQueryClient } from '@tanstack/react-query'
import type { DirectoryHit, DirectorySearchReply } from '../../../server/types/directory'
import { directoryQueryKeys } from '../../draft/course-queries'
import { setClubFavourited } from '../../draft/listing-texts'
import { directoryApi } from '../../frame/api/server'

/** Turns the star of a listing, and with it those of its whole club, before the server answers. */
export function useFavourite(isStudio: boolean): (hit: DirectoryHit) => void {
  const cache = useQueryClient()
  const headKey = isStudio ? directoryQueryKeys.mine : directoryQueryKeys.favourites
  const { mutate } = useMutation({
    // A second click must reach the server after the first.
    scope: { id: 'directory-favourites' },
    mutationFn: ({ id, on }: { id: string; on: boolean; clubId: string | null }) =>
      directoryApi.setFavourite(id, on),
    onError: (_error, { clubId, on }) => {
      markSearches(cache, clubId, !on)
      void cache.invalidateQueries({ queryKey: headKey })
    },
  })
  return hit => {
    const { id, clubId } = hit
    const on = !hit.favourited
    markSearches(cache, clubId, on)
    cache.setQueryData<DirectorySearchReply>(headKey, list =>
      isStudio ? setClubFavourited(clubId, on)(list) : withFavourite(list, hit, on),
    )
    mutate({ id, clubId, on })
  }
}

const markSearches = (cache: QueryClient, clubId: string | null, on: boolean) =>
  cache.setQueriesData<DirectorySearchReply>(
    { queryKey: directoryQueryKeys.searches },
    setClubFavourited(clubId, on),
  )

export function withFavourite(
  list: DirectorySearchReply | undefined,
  hit: DirectoryHit,
  on: boolean,
): DirectorySearchReply | undefined {
  if (!list) return list
  const others = list.items.filter(({ clubId }) => clubId !== hit.clubId)
  const items = on ? [...others, { ...hit, favourited: true }] : others
  return { items, total: items.length }
}
