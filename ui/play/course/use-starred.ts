import { useMutation, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { invalidateDirectoryLists } from '../../courses/course-queries'
import { directoryApiOf } from '../../frame/api/server'
import { useAuth } from '../../frame/auth-provider'
import { retryAfterSignIn } from '../../frame/password-needed'
import { starRecord } from '../directory/use-favourite'

/** The star of an opened course, turned before the server answers. `known` is what was last read. */
export function useStarred(directoryId: string, known: boolean) {
  const cache = useQueryClient()
  const directory = directoryApiOf(useAuth().authState?.user.id)
  const [own, setOwn] = useState({ directoryId, on: null as boolean | null })
  const isStarred = (own.directoryId === directoryId ? own.on : null) ?? known
  const { mutate } = useMutation({
    scope: { id: 'directory-favourites' },
    // Each names its nine: by the time it is sent, the other one may be open.
    mutationFn: ({ directoryId, on }: { directoryId: string; on: boolean }) =>
      retryAfterSignIn(() => directory.setFavourite(directoryId, on)),
    onError: (_error, { directoryId, on }) =>
      setOwn(now => (now.directoryId === directoryId ? { directoryId, on: !on } : now)),
    onSuccess(_reply, { directoryId, on }) {
      starRecord(cache, directoryId, on)
      invalidateDirectoryLists(cache)
    },
  })
  const toggle = () => {
    const turned = { directoryId, on: !isStarred }
    setOwn(turned)
    mutate(turned)
  }
  return { isStarred, toggle }
}
