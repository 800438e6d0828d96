import { useEffect, useId, useRef } from 'react'
import { Button } from './button'
import { Dialog } from './dialog'
import {
  clampPercent,
  elapsedText,
  isCurrentStep,
  type JobProgress,
  type JobStep,
  jobElapsedMs,
  jobPercent,
  stepElapsedMs,
} from './job-progress'
import styles from './job-progress-dialog.module.css'
import { Notice } from './notice'
import { Progress } from './progress'
import { useNow } from './use-now'

type JobViewProps = {
  jobState?: JobProgress | null
  isFinished?: boolean
  jobError?: string | null
  isCanceled?: boolean
}

type JobProgressDialogProps = JobViewProps & {
  open: boolean
  /** Draws a panel in the page's flow instead of a dialog. It has no buttons. */
  inline?: boolean
  title?: string
  onClose?: () => void
  onCancel?: () => void
}

export function JobProgressDialog({
  open,
  inline = false,
  title = 'Processing Terrain Data',
  onClose,
  onCancel,
  ...job
}: JobProgressDialogProps) {
  const titleId = useId()
  const ended = Boolean(job.isFinished || job.jobError || job.isCanceled)

  if (inline) {
    if (!open) return null
    return (
      <div role="status" aria-busy={!ended} aria-labelledby={titleId} className={styles.panel}>
        <h2 id={titleId} className={styles.title}>
          {title}
        </h2>
        <JobView {...job} />
      </div>
    )
  }
  return (
    <Dialog
      open={open}
      title={title}
      focusBody
      onClose={ended ? onClose : undefined}
      footer={
        ended ? (
          <Button variant="primary" onClick={onClose}>
            Done
          </Button>
        ) : (
          onCancel && <Button onClick={onCancel}>Cancel Job</Button>
        )
      }
    >
      <JobView {...job} />
    </Dialog>
  )
}

function JobView({ jobState, isFinished = false, jobError, isCanceled = false }: JobViewProps) {
  const job = jobState ?? {}
  // A cancelled job is still winding down, so its clock goes on.
  const clockStopped = isFinished || Boolean(jobError)
  const now = useNow(!clockStopped)
  const percent = jobPercent(job) ?? (isFinished ? 100 : undefined)
  const elapsed = jobElapsedMs(job, now, clockStopped)
  /** Failed before it knew how far it was, a job has nothing more to calculate. */
  const isOver = clockStopped && percent === undefined
  const list = useRef<HTMLOListElement>(null)
  const currentIndex = job.steps?.findIndex(step => isCurrentStep(job, step)) ?? -1
  // Long jobs have more steps than there is room for.
  useEffect(() => {
    const step = list.current?.children[currentIndex]
    if (step) keepInSight(list.current!, step)
  }, [currentIndex])

  return (
    <div className={styles.job}>
      {isFinished ? (
        <div>
          <p className={styles.outcome}>Job Complete</p>
          <p>Generated files are ready.</p>
        </div>
      ) : jobError ? (
        <>
          <p className={styles.outcome}>Something went wrong</p>
          <Notice tone="danger">
            <p>
              Details: <strong>{jobError}</strong>
            </p>
          </Notice>
        </>
      ) : (
        <p className={styles.doing}>
          {isCanceled ? 'Canceling job...' : job.label || 'Starting job'}
        </p>
      )}

      <div>
        {!isOver && <Progress label="Overall progress" percent={percent} />}
        <div className={styles.overall}>
          {!isOver && (
            <span>
              {percent === undefined
                ? 'Calculating overall progress...'
                : `${percent.toFixed(1)}% overall`}
            </span>
          )}
          {elapsed !== undefined && <span>Elapsed {elapsedText(elapsed)}</span>}
        </div>
      </div>

      {job.steps && job.steps.length > 0 && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a list that scrolls must be reachable by key
        <ol ref={list} className={styles.steps} tabIndex={0} aria-label="Steps">
          {job.steps.map(step => (
            <StepRow key={step.id} step={step} current={isCurrentStep(job, step)} now={now} />
          ))}
        </ol>
      )}
    </div>
  )
}

/** Unlike `scrollIntoView`, leaves the page round the list where it is. */
function keepInSight(list: Element, entry: Element) {
  const [room, place] = [list.getBoundingClientRect(), entry.getBoundingClientRect()]
  if (place.bottom > room.bottom) list.scrollTop += place.bottom - room.bottom
  else if (place.top < room.top) list.scrollTop -= room.top - place.top
}

function StepRow({ step, current, now }: { step: JobStep; current: boolean; now: number }) {
  const percent = clampPercent(step.percent)
  const elapsed = stepElapsedMs(step, now)
  const done = step.status === 'completed' || percent === 100
  return (
    <li className={styles.step} aria-current={current ? 'step' : undefined}>
      <div className={styles.stepLine}>
        <span>{step.label}</span>
        <span className={styles.numbers}>
          {`${percent.toFixed(1)}%${elapsed === undefined ? '' : ` | ${elapsedText(elapsed)}`}`}
        </span>
      </div>
      {step.detail && (
        <p className={styles.detail} title={step.detail}>
          {step.detail}
        </p>
      )}
      <Progress
        thin
        label={step.label}
        percent={percent}
        tone={done ? 'done' : current ? 'active' : 'idle'}
      />
    </li>
  )
}
