import type { CaptureProgress } from '../../../server/types/directory-course'
import { clampPercent, type JobProgress } from '../../kit/job-progress'

/** Weights are percents of the whole. */
const traceJobSteps = [
  { id: 'layouts', label: 'Placing its tees, aim points and pins', weight: 55 },
  { id: 'world', label: 'Laying its rocks, trees, bridges and scenery', weight: 45 },
] as const

/** How far a course is that is opened for the first time. */
export function firstOpenTraceJob(progress: CaptureProgress | null | undefined): JobProgress {
  const current = traceJobSteps.findIndex(({ id }) => id === progress?.step)
  const percent = clampPercent(progress?.percent)
  const before = traceJobSteps.slice(0, Math.max(0, current))
  const done = before.reduce((sum, { weight }) => sum + weight, 0)
  return {
    id: 'first-open-trace',
    label: progress
      ? "Getting the course's map ready: its first open stores everything it is built from."
      : "Getting the course's map ready: waiting for its trace to start.",
    ...(progress && {
      overallPercent: current < 0 ? 0 : done + (traceJobSteps[current]!.weight * percent) / 100,
      currentStepId: progress.step,
      ...(progress.startedAt && { startedAt: progress.startedAt }),
    }),
    steps: traceJobSteps.map(({ id, label }, index) => {
      if (current < 0 || index > current) return { id, label, status: 'pending', percent: 0 }
      if (index < current) return { id, label, status: 'completed', percent: 100 }
      const { detail, stepStartedAt } = progress!
      return {
        id,
        label,
        status: 'running',
        percent,
        ...(detail && { detail }),
        ...(stepStartedAt && { startedAt: stepStartedAt }),
      }
    }),
  }
}
