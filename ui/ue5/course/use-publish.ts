/*
 * Sends a package to the server through the bridge, picked from the list or from disk, and lets
 * one publish run at a time. Both ways end in the same mutation, and showPublishEnd reports the
 * result.
 */
import { useQueryClient } from '@tanstack/react-query'
import type { PublishProgress } from '../../../bridge/types/ue5'
import { withLogin } from '../../frame/api-auth'
import { useAuth } from '../../frame/auth-provider'
import { getBridge } from '../../frame/bridge'
import { showFailure } from '../../frame/failure-text'
import { showEndToSamePlayer, useHostJob } from '../../frame/host-job'
import { useSingleMutation } from '../../frame/use-single-mutation'
import { showPublishEnd } from '../editor-job-ends'

/** Uploads a package as the course's new live version. */
export function usePublish(courseId: string) {
  const bridge = getBridge()
  const { isAuthenticated } = useAuth()
  const cache = useQueryClient()
  // Matched by kind alone, so a publish of any course is found and blocks a new one here.
  const { job } = useHostJob<PublishProgress>(
    ({ kind }) => kind === 'publish',
    bridge?.onPublishProgress,
  )
  const running = job?.hasEnded ? null : job
  const { mutate, isPending } = useSingleMutation({
    mutationFn(path: string) {
      const publishing = withLogin(auth => bridge!.publishExport(auth, path, courseId))
      return showEndToSamePlayer(publishing, answer => showPublishEnd(answer, cache))
    },
  })
  // The host's job also covers a publish that this page didn't start; isPending covers one started
  // here that the host hasn't listed yet.
  const isRunning = running !== null || isPending

  async function chooseZip() {
    try {
      const path = await bridge?.pickExportZip()
      // A picker closed without a choice gives no path, and nothing happens.
      if (path) mutate(path)
    } catch (error) {
      showFailure(error, 'Publish failed')
    }
  }

  return {
    /** Which package, of whichever course. */
    running,
    isRunning,
    canPublish: bridge !== null && isAuthenticated && !isRunning,
    publish: mutate,
    chooseZip,
  }
}

export type Publishing = ReturnType<typeof usePublish>
