import { useQueryClient } from '@tanstack/react-query'
import type { ApiAuth } from '../../../bridge/types/sync'
import type { PublishProgress } from '../../../bridge/types/ue5'
import { getBridge } from '../../frame/bridge'
import { showFailure } from '../../frame/failure-text'
import { tellOwnEnd, useHostJob } from '../../frame/host-job'
import { useSingleMutation } from '../../frame/use-single-mutation'
import { tellPublishEnd } from '../job-ends'

/** Uploads a package as the course's new live version. */
export function usePublish(auth: ApiAuth | null) {
  const bridge = getBridge()
  const cache = useQueryClient()
  const { job } = useHostJob<PublishProgress>(
    ({ kind }) => kind === 'publish',
    bridge?.onPublishProgress,
  )
  const running = job?.hasEnded ? null : job
  const { mutate, isPending } = useSingleMutation({
    mutationFn: (path: string) =>
      tellOwnEnd(bridge!.publishExport(auth!, path), answer => tellPublishEnd(answer, cache)),
  })
  const isRunning = running !== null || isPending

  async function chooseZip() {
    try {
      const path = await bridge?.pickExportZip()
      if (path) mutate(path)
    } catch (error) {
      showFailure(error, 'Publish failed')
    }
  }

  return {
    /** Which package, of whichever course. */
    running,
    isRunning,
    canPublish: bridge !== null && auth !== null && !isRunning,
    publish: mutate,
    chooseZip,
  }
}

export type Publishing = ReturnType<typeof usePublish>
