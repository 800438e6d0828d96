/** How an export is told to the player: its steps, its log and how it ended. */
import type { Ue5JobRecord, Ue5ProgressEvent } from '../../../bridge/types/ue5'

export type ExportJobStep = {
  id: string
  label: string
  status: 'pending' | 'running' | 'completed'
  /** In milliseconds since 1970. */
  startedAt?: number
  durationMs?: number
}

export type ExportJob = {
  /** Null until an export was started or found running. */
  steps: ExportJobStep[] | null
  log: string[]
  busy: boolean
  error: string | null
  cancelled: boolean
}

export const exportLogLimit = 2000

export const exportJobSteps: readonly ExportJobStep[] = [
  { id: 'boot', label: 'Launching the headless UE editor', status: 'pending' },
  { id: 'cook', label: 'Cooking + packaging course (UAT)', status: 'pending' },
]

export const noExport: ExportJob = {
  steps: null,
  log: [],
  busy: false,
  error: null,
  cancelled: false,
}

export const newExport: ExportJob = { ...noExport, steps: [...exportJobSteps], busy: true }

/** An export that began before this page was opened. */
export function runningExport({ stepTimeline, logs }: Ue5JobRecord): ExportJob {
  const steps = exportJobSteps.map((step): ExportJobStep => {
    const index = stepTimeline.findIndex(({ id }) => id === step.id)
    const [start, next] = stepTimeline.slice(index, index + 2)
    if (index < 0 || !start) return step
    return next
      ? { ...step, status: 'completed', durationMs: next.at - start.at }
      : { ...step, status: 'running', startedAt: start.at }
  })
  return { ...newExport, steps, log: logs.slice(-exportLogLimit) }
}

const completed = (step: ExportJobStep, now: number): ExportJobStep =>
  step.status === 'completed'
    ? step
    : {
        ...step,
        status: 'completed',
        ...(step.startedAt !== undefined && { durationMs: now - step.startedAt }),
      }

/** What the job has become once the host has told something of its editor. */
export function afterEditorNews(job: ExportJob, news: Ue5ProgressEvent, now: number): ExportJob {
  const { phase, stepId, logLine } = news
  const next = { ...job }
  const at = job.steps?.findIndex(({ id }) => id === stepId) ?? -1
  if (job.steps && at >= 0) {
    next.steps = job.steps.map((step, index) => {
      if (index < at) return completed(step, now)
      if (index > at || step.status === 'running') return step
      return { ...step, status: 'running', startedAt: now }
    })
  }
  if (logLine) next.log = [...job.log, logLine].slice(-exportLogLimit)
  if (phase === 'done') next.steps = next.steps?.map(step => completed(step, now)) ?? null
  if (phase === 'done' || phase === 'error' || phase === 'cancelled') next.busy = false
  if (phase === 'error') next.error = news.error || 'Export failed'
  if (phase === 'cancelled') next.cancelled = true
  return next
}

export function exportTitle({ busy, error, cancelled }: ExportJob): string {
  if (error) return 'Export failed'
  if (busy) return 'Exporting from UE5'
  return cancelled ? 'Export cancelled' : 'Export complete'
}

export function exportJobDurationText(ms: number | undefined): string {
  if (ms === undefined) return ''
  return ms < 1000 ? '<1s' : `${Math.round(ms / 1000)}s`
}

const briefLength = 140

/** The first line that says something, cut to the length of a toast. */
export function briefMessage(text: string): string {
  const line = text.split('\n').find(one => one.trim())
  const brief = line?.trim() ?? text
  return brief.length > briefLength ? `${brief.slice(0, briefLength - 1)}…` : brief
}
