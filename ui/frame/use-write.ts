import { type QueryKey, useIsMutating, useQueryClient } from '@tanstack/react-query'
import { useRef } from 'react'
import { isPassing } from './until-read'
import { isSame, useSingleMutation } from './use-single-mutation'

export type Write<Sent, Reply> = {
  write: (sent: Sent) => Promise<Reply>
  /** What it changes. The write counts as running until that is fresh again. */
  stale: readonly QueryKey[]
  /** Looks for what a write has made all the same when only its answer was lost. */
  findMade?: (sent: Sent) => Promise<Reply | undefined>
  onSaved?: (sent: Sent, reply: Reply) => void
  /** Once what it changed is fresh. */
  onFresh?: (sent: Sent, reply: Reply) => void
  onFailed?: (sent: Sent, error: Error) => void
  /** For one that takes long: it is known as under way also when its page was left and opened again. */
  mutationKey?: QueryKey
}

/** A write to the server from a form or a button, once however often it is pressed. */
export function useWrite<Sent = void, Reply = unknown>(options: Write<Sent, Reply>) {
  const { write, stale, findMade, onSaved, onFresh, onFailed, mutationKey } = options
  const cache = useQueryClient()
  const unanswered = useRef<{ sent: Sent; find: () => Promise<Reply | undefined> } | null>(null)
  const readAgain = () => Promise.all(stale.map(queryKey => cache.invalidateQueries({ queryKey })))
  const begun = useIsMutating({ mutationKey, predicate: () => mutationKey !== undefined })
  const writing = useSingleMutation<Reply, Sent>({
    mutationKey,
    async mutationFn(sent) {
      const last = unanswered.current
      const isAgain = last !== null && isSame(last.sent, sent)
      const madeBefore = isAgain ? await last.find() : undefined
      if (madeBefore !== undefined) return madeBefore
      try {
        return await write(sent)
      } catch (error) {
        if (!findMade || !isPassing(error)) throw error
        // The first try knows best what was there before.
        const find = isAgain ? last.find : () => findMade(sent)
        unanswered.current = { sent, find }
        const made = await find().catch(() => undefined)
        if (made === undefined) throw error
        return made
      }
    },
    onSuccess: async (reply, sent) => {
      unanswered.current = null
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
  return { ...writing, isUnderWay: writing.isPending || begun > 0 }
}
