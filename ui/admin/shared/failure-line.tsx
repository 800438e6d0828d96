import { failureText } from '../../frame/failure-text'
import styles from './admin.module.css'

type Attempt = { status: string; error: unknown; submittedAt: number }

/** What went wrong with the latest of the writes that share this line. */
export function FailureLine({ of: attempts }: { of: readonly Attempt[] }) {
  const settled = attempts.filter(({ status }) => status === 'error' || status === 'success')
  const latest = settled.sort((a, b) => b.submittedAt - a.submittedAt)[0]
  if (latest?.status !== 'error') return null
  return (
    <p role="alert" className={styles.failure}>
      {failureText(latest.error, 'An unexpected error occurred')}
    </p>
  )
}
