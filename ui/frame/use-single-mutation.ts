import { useRef } from 'react'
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

/** Each press makes its record anew. What is no plain record, such as a file, is itself only. */
export function isSame(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (!isRecord(a) || !isRecord(b)) return false
  const names = Object.keys(a)
  return (
    names.length === Object.keys(b).length &&
    names.every(name => name in b && isSame(a[name], b[name]))
  )
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  value !== null &&
  typeof value === 'object' &&
  [Object.prototype, Array.prototype].includes(Object.getPrototypeOf(value))
