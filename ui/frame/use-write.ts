import { type QueryKey, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { isSame } from '../../course/basics/is-same'
import { currentPlayerId } from './password-needed'
import { readAnew } from './read-anew'
import { isWorthRetrying } from './refetch-intervals'
import { type LastingMutation, useUnfinishedWrite } from './use-lasting-mutation'
import { useSingleMutation } from './use-single-mutation'

export type Write<Sent, Reply> = {
  write: (sent: Sent) => Promise<Reply>
  /** What it changes. The write counts as running until that is fresh again. */
  stale: readonly QueryKey[]
  /** After a lost answer, looks for what the write may have made. */
  findMade?: (sent: Sent) => Promise<Reply | undefined>
  onSaved?: (sent: Sent, reply: Reply) => void
  /** Once what it changed is fresh. */
  onFresh?: (sent: Sent, reply: Reply) => void
  onFailed?: (sent: Sent, error: Error) => void
} & Pick<LastingMutation<Reply, Sent, unknown>, 'mutationKey' | 'toast' | 'meta'>

type Unanswered<Sent, Reply> = { sent: Sent; find: () => Promise<Reply | undefined> }

/** A write to the server from a form or a button, once however often it is pressed. */
export function useWrite<Sent = void, Reply = unknown>(options: Write<Sent, Reply>) {
  const { write, stale, findMade, onSaved, onFresh, onFailed, ...others } = options
  const cache = useQueryClient()
  const left = useUnfinishedWrite<Sent, { last?: Unanswered<Sent, Reply> }>(options.mutationKey)
  const [unanswered] = useState(left?.context ?? {})
  const readAgain = () => Promise.all(stale.map(queryKey => readAnew(cache, queryKey)))
  return useSingleMutation<Reply, Sent>({
    ...others,
    // The next page goes on with it.
    onMutate: () => unanswered,
    async mutationFn(sent) {
      const { last } = unanswered
      const isAgain = last !== undefined && isSame(last.sent, sent)
      const madeBefore = isAgain ? await last.find() : undefined
      if (madeBefore !== undefined) return madeBefore
      const player = currentPlayerId()
      try {
        return await write(sent)
      } catch (error) {
        // The next player's login may not look for it.
        if (!findMade || !isWorthRetrying(error) || currentPlayerId() !== player) throw error
        // The first try knows best what was there before.
        const find = isAgain ? last.find : () => findMade(sent)
        unanswered.last = { sent, find }
        const made = await find().catch(() => undefined)
        if (made === undefined) throw error
        return made
      }
    },
    onSuccess: async (reply, sent) => {
      unanswered.last = undefined
      onSaved?.(sent, reply)
      await readAgain()
      onFresh?.(sent, reply)
    },
    onError(error, sent) {
      onFailed?.(sent, error)
      // It may have been made and only its answer lost, or refused because the page shows old things.
      void readAgain()
    },
  })
}
