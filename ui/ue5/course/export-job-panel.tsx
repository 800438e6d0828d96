import { Button } from '../../kit/button'
import { Notice } from '../../kit/notice'
import { useNow } from '../../kit/use-now'
import {
  type ExportJob,
  type ExportJobStep,
  exportJobDurationText,
  exportLogLimit,
  exportTitle,
} from './export-job'
import styles from './ue5-course-page.module.css'

const stepMarks = { completed: '✓', running: '▸', pending: '·' }

/** Where the export is, or how the last one ended. */
export function ExportJobPanel({ job, onCancel }: { job: ExportJob; onCancel: () => void }) {
  const { steps, log, busy, error } = job
  const now = useNow(busy)
  return (
    <>
      <section className={styles.job} aria-label="Export">
        <header className={styles.jobHeader}>
          <h3 aria-live="polite">{exportTitle(job)}</h3>
          {busy && (
            <Button size="sm" title="Cancel the running UE5 task" onClick={onCancel}>
              Cancel
            </Button>
          )}
        </header>
        <ul className={styles.jobSteps}>
          {steps.map(step => (
            <li key={step.id} data-status={step.status}>
              <span>{`${stepMarks[step.status]} ${step.label}`}</span>
              <span className={styles.time}>{exportJobDurationText(durationOf(step, now))}</span>
            </li>
          ))}
        </ul>
        {log.length > 0 && (
          // A new state of the export folds the log anew; in between the player does.
          <details key={`${busy} ${error !== null}`} open={!busy || error !== null}>
            <summary>
              {`UE5 log (${log.length === exportLogLimit ? `last ${exportLogLimit}` : log.length} lines)`}
            </summary>
            <pre className={styles.log}>{log.join('\n')}</pre>
          </details>
        )}
      </section>
      {error && (
        <Notice tone="danger" className={styles.errorText}>
          {error}
        </Notice>
      )}
    </>
  )
}

function durationOf({ status, startedAt, durationMs }: ExportJobStep, now: number) {
  if (status === 'running' && startedAt !== undefined) return Math.max(0, now - startedAt)
  return status === 'completed' ? durationMs : undefined
}
