import { Button } from '../../kit/button'
import { Dialog } from '../../kit/dialog'
import reading from '../../kit/hidden.module.css'
import { Notice } from '../../kit/notice'
import { Progress } from '../../kit/progress'
import { useNow } from '../../kit/use-now'
import styles from './game-opening-dialog.module.css'
import {
  elapsedText,
  type OpeningProgress,
  type OpeningStep,
  openingElapsedMs,
  stepStatusWords,
} from './opening-progress'

type Props = { progress: OpeningProgress; cancel(): void; retry(): void; close(): void }

export function GameOpeningDialog({ progress, cancel, retry, close }: Props) {
  const { error, errorDetail, steps } = progress
  const now = useNow(error === null)
  return (
    <Dialog
      open
      focusBody
      title="Opening in the game"
      onClose={error === null ? undefined : close}
      footer={
        error === null ? (
          <Button
            title="Stop waiting for the game. Your draft and the course stay as they are; you can open it again any time"
            onClick={cancel}
          >
            Cancel
          </Button>
        ) : (
          <>
            <Button title="Close this and go back to Greenloft" onClick={close}>
              Close
            </Button>
            <Button
              variant="primary"
              title="Try opening this course in the game again"
              onClick={retry}
            >
              Try again
            </Button>
          </>
        )
      }
    >
      <div aria-busy={error === null} className={styles.opening}>
        <p className={styles.elapsed}>Elapsed {elapsedText(openingElapsedMs(progress, now))}</p>
        {error !== null && (
          <Notice tone="danger">
            <p>
              <strong>Couldn't open the course in the game</strong>
            </p>
            <p>{errorDetail || error}</p>
          </Notice>
        )}
        <OpeningStepList steps={steps} now={now} />
      </div>
    </Dialog>
  )
}

const signs = { done: '✓', failed: '✕', running: '•', waiting: '·' } as const
const tones = { done: 'done', failed: 'failed', running: 'active', waiting: 'idle' } as const

function OpeningStepList({ steps, now }: { steps: readonly OpeningStep[]; now: number }) {
  return (
    <ol className={styles.steps}>
      {steps.map(step => (
        <OpeningStepRow key={step.key} step={step} now={now} />
      ))}
    </ol>
  )
}

function OpeningStepRow({ step, now }: { step: OpeningStep; now: number }) {
  const { label, status, percent, detail, startedAt, endedAt } = step
  const isRunning = status === 'running'
  const numbers = [
    ...(isRunning && percent !== null ? [`${percent}%`] : []),
    startedAt === null ? stepStatusWords[status] : elapsedText((endedAt ?? now) - startedAt),
  ]
  const shownPercent = status === 'done' ? 100 : isRunning ? percent : (percent ?? 0)
  return (
    <li className={styles.step} data-status={status} aria-current={isRunning ? 'step' : undefined}>
      <span aria-hidden className={styles.sign}>
        {signs[status]}
      </span>
      <span className={styles.label}>
        {label}
        <span className={reading.hidden}> {stepStatusWords[status]}</span>
      </span>
      <span className={styles.numbers}>{numbers.join(' | ')}</span>
      <div className={styles.below}>
        {isRunning && detail && <p className={styles.detail}>{detail}</p>}
        <Progress thin label={label} percent={shownPercent} tone={tones[status]} />
      </div>
    </li>
  )
}
