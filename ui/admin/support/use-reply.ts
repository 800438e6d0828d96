import { useMemo } from 'react'
import type { SupportThreadDetail } from '../../../server/types/support'
import { useAuth } from '../../frame/auth-provider'
import { createValueStore, useStoreValue, type ValueStore } from '../../frame/value-store'
import {
  isUnfinished,
  type ReplyAction,
  type ReplyState,
  replyReducer,
  startReply,
} from './reply-state'

/** They outlive the page: whoever answers looks things up on others, and comes back. */
const replies = new Map<string, ValueStore<ReplyState>>()

// Has the browser ask before a reload or the window's end, which keep none of them.
addEventListener('beforeunload', event => {
  if ([...replies.values()].some(reply => isUnfinished(reply.get()))) event.preventDefault()
})

/** What is written in one conversation, by each administrator of this computer. */
export function useReply({ thread, draft, messages }: SupportThreadDetail) {
  const writer = useAuth().authState?.user.id
  // biome-ignore lint/correctness/useExhaustiveDependencies: what comes later is news to the reply
  const store = useMemo(() => {
    const place = `${writer} ${thread.id}`
    const kept = replies.get(place)
    if (kept && isUnfinished(kept.get())) return kept
    const started = createValueStore(startReply(draft, messages.length))
    replies.set(place, started)
    return started
  }, [writer, thread.id])
  const dispatch = useMemo(
    () => (action: ReplyAction) => store.set(replyReducer(store.get(), action)),
    [store],
  )
  return { reply: useStoreValue(store), latest: store.get, dispatch }
}

export type OpenReply = ReturnType<typeof useReply>
