import type { QueryClient } from '@tanstack/react-query'
import type { HostJob, HostJobAnswers, HostJobKind } from '../../../bridge/types/host-job'
import { joinHostJob } from '../../frame/host-job'
import { terrainJobsOf } from '../../terrain/step/terrain-jobs'
import {
  showAssetExportEnd,
  showDuplicateEnd,
  showExportEnd,
  showProjectSyncEnd,
  showPublishEnd,
  showRebuildEnd,
  showRestoreEnd,
  showUpgradePublishEnd,
} from '../../ue5/editor-job-ends'

type Ends = {
  [K in HostJobKind]: (
    answer: Promise<HostJobAnswers[K]>,
    cache: QueryClient,
    job: HostJob,
  ) => unknown
}

const showNothing = (answer: Promise<unknown>) => answer.catch(() => {})

/** The same words that the page has which begins such a job. */
const ends: Ends = {
  projectSync: showProjectSyncEnd,
  export: showExportEnd,
  duplicate: showDuplicateEnd,
  assetExport: showAssetExportEnd,
  publish: showPublishEnd,
  restore: showRestoreEnd,
  upgradeRebuild: showRebuildEnd,
  upgradePublish: showUpgradePublishEnd,
  terrain: (answer, cache, job) => terrainJobsOf(String(job.courseId), cache).resume(job, answer),
  // The game's status follows it by itself.
  gameSync: showNothing,
  // No page begins one.
  migration: showNothing,
}

export function showJobEnd(job: HostJob, cache: QueryClient) {
  const show = ends[job.kind] as Ends[HostJobKind]
  show(joinHostJob(job.kind, job) as never, cache, job)
}
