/** The state of making a course ready, as the page shows it. */
import type { GenerationProgress, GenerationStep } from '../../terrain/generation/generate-course'

export type StepState = {
  status: 'pending' | GenerationProgress['status']
  message?: string
  percent?: number
  startedAt?: number
  endedAt?: number
}

type Steps = Partial<Record<GenerationStep, StepState>>
type Started = { zip: boolean; steps: Steps; startedAt: number }
type Ended = Started & { endedAt: number }

export type GenerationRun =
  | { phase: 'idle' }
  | (Started & { phase: 'running'; isCancelling?: true })
  | (Ended & {
      phase: 'done'
      zipPath?: string
      /** The game was asked to start, and whether it did. */
      launch?: 'asked' | 'started' | 'refused'
    })
  | (Ended & { phase: 'failed'; error: string })

export const startRun = (zip: boolean, now: number): GenerationRun => ({
  phase: 'running',
  zip,
  startedAt: now,
  steps: {
    course: { status: 'pending' },
    terrain: { status: 'pending' },
    ...(zip && { package: { status: 'pending' } }),
  },
})

export function withProgress(
  run: GenerationRun,
  { step, status, message, percent }: GenerationProgress,
  now: number,
): GenerationRun {
  if (run.phase !== 'running') return run
  const startedAt = run.steps[step]?.startedAt ?? now
  const state: StepState = {
    status,
    message,
    percent,
    startedAt,
    ...(status !== 'running' && { endedAt: now }),
  }
  return { ...run, steps: { ...run.steps, [step]: state } }
}

/** 42s, or 2m 05s. */
export function secondsText(ms: number): string {
  const seconds = Math.round(ms / 1000)
  if (seconds < 60) return `${seconds}s`
  return `${Math.floor(seconds / 60)}m ${String(seconds % 60).padStart(2, '0')}s`
}
