import { useQueryClient } from '@tanstack/react-query'
import { useRef } from 'react'
import type { Ue5ExportResult } from '../../../bridge/types/ue5'
import { getBridge } from '../../frame/bridge'
import { runHostJob, showEndToSamePlayer } from '../../frame/host-job'
import { useLeaveGuard } from '../../frame/unsaved-changes'
import { showExportEnd } from '../editor-job-ends'
import { ensurePlotwrightProject } from '../ensure-plotwright-project'
import { usePreparedJob } from '../use-prepared-job'
import { exportJobOf } from './export-job'

/**
 * The export of a course. It goes on when its step is left or the page is loaded again. A link that leads
 * out of the studio ends it, and asks first.
 */
export function useExportJob(
  projectId: string,
  /** Asked before the editor is started. */
  mayStart: () => Promise<boolean>,
) {
  const bridge = getBridge()
  const cache = useQueryClient()
  const { job, answer, isBusy, start, cancel } = usePreparedJob({
    key: ['ue5-export', projectId],
    isIt: ({ kind, courseId }) => kind === 'export' && courseId === projectId,
    listen: bridge?.onUe5Progress,
    run: (plugin: string, signal) =>
      showEndToSamePlayer(exportPlugin(plugin, projectId, signal), answer =>
        showExportEnd(answer, cache, { subject: plugin }),
      ),
    cancel: () => bridge?.cancelUe5(),
  })
  const isAsking = useRef(false)
  useLeaveGuard({
    isDirty: () => false,
    save: () => {},
    isBusy: () => isBusy,
    cancelBusy: cancel,
    busyMessage: 'A UE5 export is still running. Leaving will cancel it.',
  })

  return {
    isBusy,
    id: job?.id,
    // Of an export that ended well, its package is enough.
    job:
      isBusy || job || answer?.ok === false ? exportJobOf(job?.news ?? [], isBusy, answer) : null,
    cancel,

    async start(plugin: string) {
      // The questions before an export take a while, and a second click may fall into it.
      if (isBusy || isAsking.current) return
      isAsking.current = true
      const isAllowed = await mayStart()
      isAsking.current = false
      if (isAllowed) start(plugin)
    },
  }
}

export type Exporting = ReturnType<typeof useExportJob>

async function exportPlugin(
  plugin: string,
  projectId: string,
  signal: AbortSignal,
): Promise<Ue5ExportResult> {
  const bridge = getBridge()!
  try {
    await ensurePlotwrightProject(undefined, signal)
    return await runHostJob({
      start: () => bridge.exportCourseViaUe5(plugin, projectId),
      cancel: () => bridge.cancelUe5(),
      signal,
    })
  } catch (error) {
    if (signal.aborted) return { ok: false, cancelled: true }
    throw error
  }
}
