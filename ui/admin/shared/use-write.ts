import { type QueryKey, useMutation, useQueryClient } from '@tanstack/react-query'

type Write<Sent, Reply> = {
  write: (sent: Sent) => Promise<Reply>
  /** What it changes. The write counts as running until that is fresh again. */
  stale: readonly QueryKey[]
  onSaved?: (sent: Sent, reply: Reply) => void
  /** Once what it changed is fresh. */
  onFresh?: () => void
}

/** A write to the server from a form or a button of the admin pages. */
export function useWrite<Sent = void, Reply = unknown>(options: Write<Sent, Reply>) {
  const { write, stale, onSaved, onFresh } = options
  const cache = useQueryClient()
  return useMutation({
    mutationFn: write,
    onSuccess: async (reply, sent: Sent) => {
      onSaved?.(sent, reply)
      await Promise.all(stale.map(queryKey => cache.invalidateQueries({ queryKey })))
      onFresh?.()
    },
  })
}
