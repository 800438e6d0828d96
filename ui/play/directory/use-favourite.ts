import { type Query, type QueryClient, useMutation, useQueryClient } from '@tanstack/react-query'
import { useRef } from 'react'
import type { DirectoryHit, DirectorySearchReply } from '../../../server/types/directory'
import type { DirectoryCourse } from '../../../server/types/directory-course'
import { courseKey, directoryQueryKeys } from '../../courses/course-queries'
import { isOfSameClub, setClubFavourited } from '../../courses/listing-texts'
import { directoryApiOf } from '../../frame/api/server'
import { useAuth } from '../../frame/auth-provider'
import { retryAfterSignIn } from '../../frame/password-needed'

/** Turns the star of a listing, and with it those of its whole club, before the server answers. */
export function useFavourite(isStudio: boolean): (hit: DirectoryHit) => void {
  const cache = useQueryClient()
  const directory = directoryApiOf(useAuth().authState?.user.id)
  const headKey = isStudio ? directoryQueryKeys.mine : directoryQueryKeys.favourites
  const wanted = useRef(new Map<string, boolean>())
  const { mutate } = useMutation({
    // A second click must reach the server after the first.
    scope: { id: 'directory-favourites' },
    mutationFn: ({ hit, on }: { hit: DirectoryHit; on: boolean }) =>
      retryAfterSignIn(() => directory.setFavourite(hit.id, on)),
    onSuccess(_reply, { hit, on }) {
      // A search may have answered meanwhile with the star as it was.
      if (wanted.current.get(hit.id) === on) turn(hit, on)
      void askAgain(cache)
    },
    onError: (_error, { hit, on }) => {
      turn(hit, !on)
      void cache.invalidateQueries({ queryKey: headKey })
    },
  })
  function turn(hit: DirectoryHit, on: boolean) {
    starRecord(cache, hit.id, on)
    cache.setQueriesData<DirectorySearchReply>(
      { queryKey: directoryQueryKeys.searches },
      setClubFavourited(hit, on),
    )
    cache.setQueryData<DirectorySearchReply>(headKey, list =>
      isStudio ? setClubFavourited(hit, on)(list) : withFavourite(list, hit, on),
    )
  }
  return hit => {
    const on = !hit.favourited
    wanted.current.set(hit.id, on)
    turn(hit, on)
    mutate({ hit, on })
  }
}

/** Turns the star in what was read of a course, which gets no younger by that. */
export function starRecord(cache: QueryClient, directoryId: string, favourited: boolean) {
  const queryKey = courseKey('directory-course', directoryId)
  for (const { queryKey: key, state } of cache.getQueryCache().findAll({ queryKey })) {
    cache.setQueryData<DirectoryCourse>(key, record => record && { ...record, favourited }, {
      updatedAt: state.dataUpdatedAt,
    })
  }
  // Its club's other courses turn with it, and their records don't name the club.
  void cache.invalidateQueries({ queryKey: courseKey('directory-course'), refetchType: 'none' })
}

/** A search that is still under way may answer so, too. */
async function askAgain(cache: QueryClient) {
  const { all: queryKey } = directoryQueryKeys
  const underWay = new Set(cache.getQueryCache().findAll({ queryKey, fetchStatus: 'fetching' }))
  if (underWay.size === 0) return
  const these = { predicate: (query: Query) => underWay.has(query) }
  await cache.cancelQueries(these)
  await cache.refetchQueries(these)
}

export function withFavourite(
  list: DirectorySearchReply | undefined,
  hit: DirectoryHit,
  on: boolean,
): DirectorySearchReply | undefined {
  // One that is there keeps its place when the server has answered.
  if (!list || (on && list.items.some(({ id }) => id === hit.id))) return list
  const others = list.items.filter(other => !isOfSameClub(other, hit))
  const items = on ? [...others, { ...hit, favourited: true }] : others
  return { items, total: items.length }
}
