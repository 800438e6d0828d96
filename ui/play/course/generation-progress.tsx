import { useNow } from '../../kit/use-now'
import { type GenerationStep, generationSteps } from '../../terrain/generation/generate-course'
import styles from './generation-progress.module.css'
import { type GenerationRun, type StepState, secondsText } from './generation-run'

export function GenerationProgressView({
  run,
}: {
  run: Exclude<GenerationRun, { phase: 'idle' }>
}) {
  const isRunning = run.phase === 'running'
  const clock = useNow(isRunning)
  const now = isRunning ? Math.max(clock, run.startedAt) : run.endedAt
  const steps = Object.entries(run.steps) as [GenerationStep, StepState][]
  return (
    <section className={styles.progress}>
      <h3 className={styles.heading}>
        Getting the course ready
        <small>{secondsText(now - run.startedAt)} total</small>
      </h3>
      <ul>
        {steps.map(([id, step]) => (
          <StepRow key={id} label={generationSteps[id]} step={step} now={now} />
        ))}
      </ul>
      {run.phase === 'failed' && (
        <p role="alert" className={styles.error}>
          {run.error}
        </p>
      )}
      {run.phase === 'done' && run.zip && <p>Zip written: {run.zipPath ?? '(no path)'}</p>}
      {run.phase === 'done' && run.launch === 'started' && (
        <p>The game opens on this course and builds it while it loads.</p>
      )}
    </section>
  )
}

function StepRow({ label, step, now }: { label: string; step: StepState; now: number }) {
  const { status, message, percent, startedAt, endedAt } = step
  return (
    <li className={styles.step} data-status={status}>
      <span className={styles.dot} role="img" aria-label={status} />
      <span className={styles.words}>
        <span>
          {label}
          {status === 'running' && percent !== undefined && ` · ${Math.round(percent)}%`}
        </span>
        {/* What failed is said below the steps. */}
        {message && status !== 'failed' && <small>{message}</small>}
      </span>
      {startedAt !== undefined && (
        <small>{secondsText(Math.max(0, (endedAt ?? now) - startedAt))}</small>
      )}
    </li>
  )
}
