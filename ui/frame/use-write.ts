import { type QueryKey, useQueryClient } from '@tanstack/react-query'
import { useSingleMutation } from './use-single-mutation'

type Write<Sent, Reply> = {
  write: (sent: Sent) => Promise<Reply>
  /** What it changes. The write counts as running until that is fresh again. */
  stale: readonly QueryKey[]
  onSaved?: (sent: Sent, reply: Reply) => void
  /** Once what it changed is fresh. */
  onFresh?: (sent: Sent, reply: Reply) => void
}

/** A write to the server from a form or a button, once however often it is pressed. */
export function useWrite<Sent = void, Reply = unknown>(options: Write<Sent, Reply>) {
  const { write, stale, onSaved, onFresh } = options
  const cache = useQueryClient()
  const readAgain = () => Promise.all(stale.map(queryKey => cache.invalidateQueries({ queryKey })))
  return useSingleMutation<Reply, Sent>({
    mutationFn: write,
    onSuccess: async (reply, sent) => {
      onSaved?.(sent, reply)
      await readAgain()
      onFresh?.(sent, reply)
    },
    // It may have been made and only its answer lost, or refused because the page shows old things.
    onError: () => void readAgain(),
  })
}
