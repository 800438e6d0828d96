import { type QueryKey, useMutation, useQueryClient } from '@tanstack/react-query'
import { useRef } from 'react'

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
  const running = useRef(new Set<Sent>())
  const mutation = useMutation({
    mutationFn: write,
    onSuccess: async (reply, sent: Sent) => {
      onSaved?.(sent, reply)
      await Promise.all(stale.map(queryKey => cache.invalidateQueries({ queryKey })))
      onFresh?.(sent, reply)
    },
    onSettled: (_reply, _error, sent) => {
      running.current.delete(sent)
    },
  })
  return {
    ...mutation,
    mutate(sent: Sent) {
      // The second half of a double click can come before the button is drawn disabled.
      if (running.current.has(sent)) return
      running.current.add(sent)
      mutation.mutate(sent)
    },
  }
}
