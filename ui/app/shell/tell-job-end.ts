import type { QueryClient } from '@tanstack/react-query'
import type { HostJob, HostJobAnswers, HostJobKind } from '../../../bridge/types/host-job'
import { joinHostJob } from '../../frame/host-job'
import { terrainJobsOf } from '../../terrain/step/terrain-jobs'
import {
  tellAssetExportEnd,
  tellDuplicateEnd,
  tellExportEnd,
  tellProjectSyncEnd,
  tellPublishEnd,
  tellRebuildEnd,
  tellRestoreEnd,
  tellUpgradePublishEnd,
} from '../../ue5/editor-job-ends'

type Ends = {
  [K in HostJobKind]: (
    answer: Promise<HostJobAnswers[K]>,
    cache: QueryClient,
    job: HostJob,
  ) => unknown
}

const tellNothing = (answer: Promise<unknown>) => answer.catch(() => {})

/** The same words that the page has which begins such a job. */
const ends: Ends = {
  projectSync: tellProjectSyncEnd,
  export: tellExportEnd,
  duplicate: tellDuplicateEnd,
  assetExport: tellAssetExportEnd,
  publish: tellPublishEnd,
  restore: tellRestoreEnd,
  upgradeRebuild: tellRebuildEnd,
  upgradePublish: tellUpgradePublishEnd,
  terrain: (answer, cache, job) => terrainJobsOf(String(job.courseId), cache).resume(job, answer),
  // The game's status follows it by itself.
  gameSync: tellNothing,
  // No page begins one.
  migration: tellNothing,
}

export function tellJobEnd(job: HostJob, cache: QueryClient) {
  const tell = ends[job.kind] as Ends[HostJobKind]
  tell(joinHostJob(job.kind, job) as never, cache, job)
}
