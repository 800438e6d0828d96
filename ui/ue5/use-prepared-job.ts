import {
  type MutationState,
  useMutation,
  useMutationState,
  useQueryClient,
} from '@tanstack/react-query'
import type { HostJob } from '../../bridge/types/host-job'
import { useHostJob } from '../frame/host-job'

type Start<Given> = { given: Given; stop: AbortController }

/**
 * A job of the host that the page prepares first. Until the host has it, only the page knows of it, also
 * once it was left and opened again.
 */
export function usePreparedJob<Given, Answer, Word>(options: {
  key: string[]
  isIt: (job: HostJob) => boolean
  listen: ((listener: (word: Word) => void) => () => void) | undefined
  /** From the preparations to the end of the job, which the signal ends. */
  run: (given: Given, signal: AbortSignal) => Promise<Answer>
  /** For a job that was started before the page was loaded. */
  cancel: () => Promise<unknown> | undefined
}) {
  const { key: mutationKey, isIt, listen, run, cancel } = options
  const cache = useQueryClient()
  const { mutate } = useMutation({
    mutationKey,
    gcTime: Infinity,
    mutationFn: ({ given, stop }: Start<Given>) => run(given, stop.signal),
  })
  const latest = useMutationState({
    filters: { mutationKey },
    select: ({ state }) => state as MutationState<Answer, Error, Start<Given>>,
  }).at(-1)
  const started = latest?.status === 'pending' ? latest.variables : undefined
  const { job, clear } = useHostJob(isIt, listen)
  return {
    /** Also one that has ended since the page was opened. */
    job,
    /** Of the latest run, also when the page was opened since. */
    answer: latest?.data,
    started: started?.given,
    isBusy: started !== undefined || job?.hasEnded === false,
    start(given: Given) {
      // A second click may come before the button is drawn disabled.
      if (cache.isMutating({ mutationKey }) > 0) return
      clear()
      mutate({ given, stop: new AbortController() })
    },
    async cancel() {
      if (started) started.stop.abort()
      else await cancel()
    },
  }
}
