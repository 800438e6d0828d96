/*
 * Turns the host's progress events into a list of steps with one current step and an overall
 * percent, and reports them through `onJob` after each event it takes in. An event is matched to a
 * step by its base, searching forward from the cursor, so the cursor does not move back and passed
 * steps count as done. A base that the plan lacks gets a step of its own. The overall percent does
 * not fall while events arrive, and `finishAll` is what brings it to 100 once the job is over.
 */
import type { TerrainProgress } from '../../../bridge/types/terrain'
import { clampPercent, type JobProgress } from '../../kit/job-progress'
import type { TerrainStep } from './terrain-step-plan'

/** Of the whole job, the part that the terrain programs do; uploading takes the next. */
const computeShare = 0.92
/**
 * Together with the computing share this ends at 98, which leaves the last two percent to
 * `finishAll`.
 */
const uploadShare = 0.06

type Advance = { base: string; label?: string; percent?: number; detail?: string; at: number }

/** Folds what the host reports of a terrain job into its planned steps. */
export class TerrainStepTracker {
  #steps: TerrainStep[]
  /** The current step; -1 before any. */
  #cursor: number
  #overall: number

  constructor(
    steps: readonly TerrainStep[],
    { cursor = -1, overall = 0 }: { cursor?: number; overall?: number } = {},
    readonly onJob: (job: JobProgress) => void = () => {},
  ) {
    // Copies the steps, since they are changed in place later and the caller's plan must stay
    // untouched; `emitSteps` copies them again for the same reason.
    this.#steps = steps.map(step => ({ ...step }))
    this.#cursor = cursor
    this.#overall = overall
  }

  emitSteps(): void {
    this.onJob({
      steps: this.#steps.map(step => ({ ...step })),
      currentStepId: this.#steps[this.#cursor]?.id ?? null,
      overallPercent: this.#overall,
    })
  }

  handleEvent(event: TerrainProgress, at = Date.now()): void {
    if (event.phase === 'compute') {
      const { stepId, stepLabel, stepPercent: percent, stepDetail: detail, overallPercent } = event
      // With neither id nor label there is no step to name, so the event is dropped whole, its
      // overall percent too.
      if (!stepId && !stepLabel) return
      const base = stepId === 'merge-raster' ? 'merge' : (stepId ?? '')
      this.#advance({ base, label: stepLabel, percent, detail, at })
      if (typeof overallPercent === 'number') this.#raiseOverall(overallPercent * computeShare)
    } else if (event.phase === 'uploading') {
      const { filesDone = 0, filesTotal = 0 } = event
      // A total of zero would divide to NaN, so it counts as 0 percent.
      const percent = filesTotal > 0 ? Math.round((filesDone / filesTotal) * 100) : 0
      const detail = `${filesDone} of ${filesTotal} files`
      this.#advance({ base: '__upload', label: 'Uploading terrain outputs', percent, detail, at })
      // With 5 of 10 files sent, percent is 50 and the whole stands at 92 + 3 = 95.
      this.#raiseOverall(computeShare * 100 + percent * uploadShare)
    } else return
    this.emitSteps()
  }

  finishAll(): void {
    for (const step of this.#steps) complete(step, Date.now())
    this.#cursor = this.#steps.length - 1
    this.#overall = 100
    this.emitSteps()
  }

  #raiseOverall(percent: number) {
    // Keeps the highest value so far, so a late or lower report cannot pull the bar back.
    this.#overall = Math.max(this.#overall, clampPercent(percent))
  }

  #advance({ base, label, percent, detail, at }: Advance) {
    const current = this.#steps[this.#cursor]
    // A report on the step just completed, at 100 or without a percent, may still change its
    // detail but must not open a new step. One below 100 goes on, as it may belong to the next
    // step with the same base.
    const isLateWord =
      current?.base === base && current.status === 'completed' && (percent ?? 100) >= 100
    if (isLateWord) {
      if (detail) current.detail = detail
      return
    }
    const from = Math.max(0, this.#cursor)
    let index = this.#steps.findIndex(
      (step, at) => at >= from && step.base === base && step.status !== 'completed',
    )
    // No open step from the cursor on has this base, so one is put right after the current step.
    // With the cursor at 2, 'merge' becomes 'merge-x3' at index 3 and the planned steps behind it
    // move back by one.
    if (index < 0) {
      index = this.#cursor + 1
      const id = `${base}-x${index}`
      const added: TerrainStep = { id, base, label: label || base, percent: 0, status: 'pending' }
      this.#steps.splice(index, 0, added)
    } else for (const step of this.#steps.slice(from, index)) complete(step, at)

    const step = this.#steps[index]!
    // Later reports on the same step keep its first start time, from which the duration is
    // counted.
    step.startedAt ??= new Date(at).toISOString()
    if (percent !== undefined) step.percent = clampPercent(percent)
    if (detail) step.detail = detail
    step.status = 'running'
    this.#cursor = index
    if (step.percent === 100) complete(step, at)
  }
}

function complete(step: TerrainStep, at: number) {
  if (step.status === 'completed') return
  step.status = 'completed'
  step.percent = 100
  step.completedAt ??= new Date(at).toISOString()
  // A step that was passed over has no start, so it gets no duration. The floor of 0 covers an end
  // time that lies before the start.
  if (step.startedAt) {
    step.durationMs ??= Math.max(0, Date.parse(step.completedAt) - Date.parse(step.startedAt))
  }
}
