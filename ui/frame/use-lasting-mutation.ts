import {
  type MutationKey,
  type UseMutationOptions,
  type UseMutationResult,
  useMutation,
  useMutationState,
  useQueryClient,
} from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { showToast } from '../kit/toast'
import { failureText } from './failure-text'
import { retryAfterSignIn } from './password-needed'
import { useIsHere } from './use-is-here'

export type LastingMutation<Reply, Sent, Result> = UseMutationOptions<
  Reply,
  Error,
  Sent,
  Result
> & {
  /** "Event added", shown to whoever has left the page by then, or what `say` makes of the reply. */
  toast?: readonly [what: string, done: string, say?: (reply: Reply) => string]
}

const noKey: MutationKey = []

/**
 * A change that goes on when its page is left. The next page with its `mutationKey` shows it as it
 * is, and hears how it ends.
 */
export function useLastingMutation<Reply, Sent, Result>({
  toast,
  ...options
}: LastingMutation<Reply, Sent, Result>) {
  const cache = useQueryClient().getMutationCache()
  const isHere = useIsHere()
  const lasting: typeof options = {
    ...options,
    mutationFn: (...given) => retryAfterSignIn(() => options.mutationFn!(...given)),
    ...(options.mutationKey && { gcTime: Infinity }),
    meta: {
      get quiet() {
        return options.meta?.quiet || (toast && !isHere.current)
      },
    },
    async onSettled(...args) {
      const [reply, error] = args
      if (toast && !isHere.current) {
        const [what, done, say] = toast
        if (error) showToast(`${what} not ${done}: ${failureText(error, 'something went wrong')}`)
        else showToast(say?.(reply!) || `${what} ${done}`, 'success', { onlyOnce: true })
      }
      await options.onSettled?.(...args)
    },
  }
  const mutation = useMutation(lasting)

  const filters = { mutationKey: options.mutationKey ?? noKey, exact: true }
  const latest = useMutationState({ filters }).at(-1)
  useEffect(() => {
    cache.find<Reply, Error, Sent, Result>({ ...filters, status: 'pending' })?.setOptions(lasting)
  })
  function forgetEnded() {
    for (const one of cache.findAll(filters)) if (one.state.status !== 'pending') cache.remove(one)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever leaves knows how it ended
  useEffect(() => forgetEnded, [])

  return {
    ...mutation,
    ...(latest && {
      ...latest,
      isIdle: false,
      isPending: latest.status === 'pending',
      isSuccess: latest.status === 'success',
      isError: latest.status === 'error',
    }),
    reset() {
      mutation.reset()
      forgetEnded()
    },
  } as UseMutationResult<Reply, Error, Sent, Result>
}

/** What a page that was left had sent under that key, unless it ended well. */
export function useUnfinishedWrite<Sent, Result = unknown>(mutationKey: MutationKey = noKey) {
  const cache = useQueryClient().getMutationCache()
  const [left] = useState(() => cache.find<unknown, Error, Sent, Result>({ mutationKey })?.state)
  return left?.status === 'success' ? undefined : left
}
