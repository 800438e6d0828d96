/** The state of a long job that runs in steps, as whoever runs the job reports it. */
export type JobProgress = {
  /** Lets a caller choose a title. */
  id?: string
  /** A sentence about what the job is doing. */
  label?: string
  overallPercent?: number | null
  /** The overall percent when `overallPercent` is absent. */
  percent?: number | null
  startedAt?: string | null
  currentStepId?: string | null
  steps?: JobStep[]
}

export type JobStep = {
  id: string
  label: string
  status?: 'pending' | 'running' | 'completed'
  percent?: number
  /** A short line about the current work. */
  detail?: string | null
  startedAt?: string | null
  completedAt?: string | null
  /** A measured duration, which counts more than the two times. */
  durationMs?: number | null
}

function parseTimeMs(time: string | null | undefined): number | undefined {
  const ms = time ? Date.parse(time) : Number.NaN
  return Number.isNaN(ms) ? undefined : ms
}

export function jobPercent({ overallPercent, percent }: JobProgress): number | undefined {
  const known = [overallPercent, percent].find(value => Number.isFinite(value))
  return typeof known === 'number' ? clampPercent(known) : undefined
}

export function clampPercent(percent: number | null | undefined) {
  return Number.isFinite(percent) ? Math.min(100, Math.max(0, percent!)) : 0
}

export function isCurrentStep(job: JobProgress, step: JobStep) {
  return job.currentStepId ? step.id === job.currentStepId : step.status === 'running'
}

export function stepElapsedMs(step: JobStep, now: number): number | undefined {
  if (Number.isFinite(step.durationMs)) return Math.max(0, step.durationMs!)
  const started = parseTimeMs(step.startedAt)
  if (started === undefined) return undefined
  return Math.max(0, (parseTimeMs(step.completedAt) ?? now) - started)
}

export function jobElapsedMs(job: JobProgress, now: number, ended: boolean): number | undefined {
  const started = parseTimeMs(job.startedAt)
  if (started !== undefined && !ended) return Math.max(0, now - started)

  const steps = job.steps ?? []
  const starts = steps.map(step => parseTimeMs(step.startedAt)).filter(time => time !== undefined)
  if (starts.length === 0) return undefined
  const first = Math.min(...starts)

  const stillRunning = steps.some(
    step => step.status === 'running' && parseTimeMs(step.completedAt) === undefined,
  )
  if (stillRunning && !ended) return Math.max(0, now - first)
  const ends = steps.map(step => parseTimeMs(step.completedAt)).filter(time => time !== undefined)
  return Math.max(0, Math.max(first, ...ends) - first)
}

export function elapsedText(ms: number) {
  const total = Math.max(0, Math.floor(ms / 1000))
  const hours = Math.floor(total / 3600)
  const minutes = Math.floor(total / 60) % 60
  const seconds = String(total % 60).padStart(2, '0')
  if (hours === 0) return `${minutes}m ${seconds}s`
  return `${hours}h ${String(minutes).padStart(2, '0')}m ${seconds}s`
}
