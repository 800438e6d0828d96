import { useMutation, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { invalidateDirectoryLists } from '../../draft/course-queries'
import { directoryApi } from '../../frame/api/server'
import { starRecord } from '../directory/use-favourite'

/** The star of an opened course, turned before the server answers. `known` is what was last read. */
export function useStarred(directoryId: string, known: boolean) {
  const cache = useQueryClient()
  const [own, setOwn] = useState({ directoryId, on: null as boolean | null })
  const isStarred = (own.directoryId === directoryId ? own.on : null) ?? known
  const { mutate } = useMutation({
    scope: { id: 'directory-favourites' },
    mutationFn: (on: boolean) => directoryApi.setFavourite(directoryId, on),
    onError: (_error, on) => setOwn({ directoryId, on: !on }),
    onSuccess(_reply, favourited) {
      starRecord(cache, directoryId, favourited)
      invalidateDirectoryLists(cache)
    },
  })
  const toggle = () => {
    setOwn({ directoryId, on: !isStarred })
    mutate(!isStarred)
  }
  return { isStarred, toggle }
}
