import { useRef } from 'react'
import { isSame } from '../../course/basics/is-same'
import { type LastingMutation, useLastingMutation } from './use-lasting-mutation'

/**
 * A change that is made once however often it is pressed: on a busy machine the second half of a
 * double click comes before the button is drawn disabled. Other things may be sent meanwhile.
 */
export function useSingleMutation<Reply, Sent = void, Result = unknown>(
  options: LastingMutation<Reply, Sent, Result>,
) {
  const running = useRef<Sent[]>([])
  const mutation = useLastingMutation({
    ...options,
    async onSettled(...args) {
      running.current = running.current.filter(one => !isSame(one, args[2]))
      await options.onSettled?.(...args)
    },
  })
  return {
    ...mutation,
    mutate(...sending: Parameters<typeof mutation.mutate>) {
      const sent = sending[0] as Sent
      if (isSending(mutation, sent) || running.current.some(one => isSame(one, sent))) return
      running.current.push(sent)
      mutation.mutate(...sending)
    },
  }
}

/** Whether just this is on its way. */
export const isSending = (
  { isPending, variables }: { isPending: boolean; variables: unknown },
  one: unknown,
) => isPending && isSame(variables, one)
