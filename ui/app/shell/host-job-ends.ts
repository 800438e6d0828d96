import type { QueryClient } from '@tanstack/react-query'
import type { HostJob, HostJobAnswers, HostJobKind } from '../../../bridge/types/host-job'
import { joinHostJob } from '../../frame/host-job'

type Ends = {
  [K in HostJobKind]?: (
    answer: Promise<HostJobAnswers[K]>,
    cache: QueryClient,
    job: HostJob,
  ) => unknown
}

/** The same words that the page has which begins such a job. */
const ends: Ends = {}

export function tellEnd(job: HostJob, cache: QueryClient) {
  const tell = ends[job.kind] as Ends[HostJobKind]
  const answer = joinHostJob(job.kind, job)
  if (tell) tell(answer as never, cache, job)
  else answer.catch(() => {})
}
