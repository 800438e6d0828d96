import type { QueryClient } from '@tanstack/react-query'
import type { HostJob, HostJobKind } from '../../../bridge/types/host-job'
import { joinHostJob } from '../../frame/host-job'
import { terrainJobsOf } from '../../terrain/step/terrain-jobs'

/** Told in the words of the page that begins such a job. */
const ends: { [K in HostJobKind]?: (job: HostJob, cache: QueryClient) => unknown } = {
  terrain: (job, cache) => terrainJobsOf(String(job.courseId), cache).resume(job),
}

export function tellEnd(job: HostJob, cache: QueryClient) {
  const tell = ends[job.kind]
  if (tell) tell(job, cache)
  else joinHostJob(job.kind, job).catch(() => {})
}
