import { type QueryKey, useQueryClient } from '@tanstack/react-query'
import { isPassing } from './until-read'
import { useSingleMutation } from './use-single-mutation'

type Write<Sent, Reply> = {
  write: (sent: Sent) => Promise<Reply>
  /** What it changes. The write counts as running until that is fresh again. */
  stale: readonly QueryKey[]
  /** Looks for what a write has made all the same when only its answer was lost. */
  findMade?: (sent: Sent) => Promise<Reply | undefined>
  onSaved?: (sent: Sent, reply: Reply) => void
  /** Once what it changed is fresh. */
  onFresh?: (sent: Sent, reply: Reply) => void
  onFailed?: (sent: Sent, error: Error) => void
}

/** A write to the server from a form or a button, once however often it is pressed. */
export function useWrite<Sent = void, Reply = unknown>(options: Write<Sent, Reply>) {
  const { write, stale, findMade, onSaved, onFresh, onFailed } = options
  const cache = useQueryClient()
  const readAgain = () => Promise.all(stale.map(queryKey => cache.invalidateQueries({ queryKey })))
  return useSingleMutation<Reply, Sent>({
    async mutationFn(sent) {
      try {
        return await write(sent)
      } catch (error) {
        const made = isPassing(error) ? await findMade?.(sent).catch(() => undefined) : undefined
        if (made === undefined) throw error
        return made
      }
    },
    onSuccess: async (reply, sent) => {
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
