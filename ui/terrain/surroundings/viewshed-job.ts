/** Measures on this machine what is seen from a course, and stores it for everybody. */
import type { FootprintViewState } from '../../../server/types/directory-course'
import { directoryApi } from '../../frame/api/server'
import { getBridge } from '../../frame/bridge'
import { retryAfterSignIn } from '../../frame/password-needed'
import { clampPercent, type JobProgress, type JobStep } from '../../kit/job-progress'
import { ensureTerrainTools, type Report } from '../generation/terrain-tools'
import { untilAborted } from '../generation/until-aborted'

export const viewshedJobId = 'view-measure-job'
export const measuringLabel = 'Measuring what is seen from the course'

export const viewshedSteps = [
  { id: 'view-heights', label: 'Reading the 30 m heights round the course' },
  { id: 'view-measure', label: "Measuring what is seen from the course's points" },
  { id: 'view-store', label: 'Storing it for everyone' },
] as const

/** A stop by the player, which is no failure to tell of. */
export class ViewshedStopped extends Error {
  constructor() {
    super('Stopped: nothing was measured or stored')
  }
}

export const canMeasureView = () => typeof getBridge()?.runViewshed === 'function'

export const viewNeedsMeasuring = (state: FootprintViewState | null | undefined): boolean =>
  !!state &&
  state.surroundings.mode === 'auto' &&
  state.points.length > 0 &&
  (!state.view || state.view.stale)

type Watcher = { report: Report; onJob?: (job: JobProgress) => void; signal?: AbortSignal }

export async function measureViewshed(
  directoryId: string,
  { report, onJob, signal }: Watcher,
): Promise<FootprintViewState> {
  const bridge = getBridge()
  if (!bridge || !canMeasureView()) {
    throw new Error(
      'What is seen from the course is measured by the launcher, where the terrain tools run',
    )
  }
  const stopIfAborted = () => {
    if (signal?.aborted) throw new ViewshedStopped()
  }
  /** Where nothing can be stopped, at least nobody waits for it. */
  const orStopped = <Result>(work: Promise<Result>) =>
    untilAborted(work, signal).catch(error => {
      stopIfAborted()
      throw error
    })
  const advance = viewshedProgress((message, percent, job) => {
    if (signal?.aborted) return
    report(message, percent)
    onJob?.(job)
  })

  advance(0, 0, "Reading the course's tees, greens and fairways")
  const { points, settings, playKey } = await orStopped(
    retryAfterSignIn(() => directoryApi.getFootprintView(directoryId, signal)),
  )
  if (points.length === 0) {
    throw new Error('This course has no tee, green or fairway to measure the view from')
  }
  await orStopped(ensureTerrainTools(line => advance(0, 0, line)))

  stopIfAborted()
  const unsubscribe = bridge.onExtractProgress(({ extractor, percent, message }) => {
    if (extractor !== 'viewshed') return
    if (percent < 10) advance(0, percent * 10, message)
    else advance(1, Math.min(99, ((percent - 10) / 90) * 100), message)
  })
  const cancel = () => void bridge.cancelViewshed().catch(() => {})
  signal?.addEventListener('abort', cancel, { once: true })
  const measured = await bridge
    .runViewshed({ observers: points, settings })
    .catch(error => {
      stopIfAborted()
      throw error
    })
    .finally(() => {
      unsubscribe()
      signal?.removeEventListener('abort', cancel)
    })
  stopIfAborted()

  const { observers, detail, horizon } = measured
  advance(2, 0, `${observers} point${observers === 1 ? '' : 's'} measured`)
  const stored = await retryAfterSignIn(() =>
    directoryApi.storeFootprintView(directoryId, {
      playKey,
      observers,
      settings: measured.settings,
      detail: { ring: detail.ring },
      horizon: { ring: horizon.ring },
    }),
  )
  advance(2, 100)
  return stored
}

type OnProgress = (message: string, overallPercent: number, job: JobProgress) => void

/** Folds each word of progress into the job's steps. */
export function viewshedProgress(onProgress: OnProgress) {
  const startedAt = new Date().toISOString()
  const steps: JobStep[] = viewshedSteps.map(step => ({ ...step, percent: 0, status: 'pending' }))
  let overallPercent = 0
  return (index: number, stepPercent: number, detail?: string) => {
    const now = new Date().toISOString()
    for (const step of steps.slice(0, index)) {
      if (step.status === 'completed') continue
      step.startedAt ??= now
      Object.assign(step, { status: 'completed', percent: 100, completedAt: now })
      delete step.detail
    }
    const step = steps[index]!
    const isDone = stepPercent >= 100
    step.startedAt ??= now
    step.status = isDone ? 'completed' : 'running'
    step.percent = clampPercent(stepPercent)
    if (isDone) step.completedAt = now
    if (detail) step.detail = detail
    else delete step.detail
    const share = (index + Math.min(100, stepPercent) / 100) / steps.length
    overallPercent = Math.max(overallPercent, Math.round(share * 100))
    onProgress(detail ? `${step.label}: ${detail}` : step.label, overallPercent, {
      id: viewshedJobId,
      label: measuringLabel,
      overallPercent,
      currentStepId: step.id,
      startedAt,
      steps: steps.map(one => ({ ...one })),
    })
  }
}
