import { type QueryKey, useIsMutating } from '@tanstack/react-query'
import { useWrite, type Write } from '../../frame/use-write'

/**
 * A write that begins something to play. The server counts each, so while one is under way no other
 * is offered, also when its page was left and is opened again.
 */
export function useStart<Sent = void, Reply = unknown>(
  mutationKey: QueryKey,
  options: Write<Sent, Reply>,
) {
  const start = useWrite({ ...options, mutationKey })
  const isUnderWay = useIsMutating({ mutationKey }) > 0
  return { ...start, isUnderWay }
}
