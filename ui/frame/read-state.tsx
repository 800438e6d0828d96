import { useState } from 'react'
import { StepLoading } from '../kit/busy-note'
import { Button } from '../kit/button'
import { ErrorState } from '../kit/error-state'
import { ApiError } from './api/request'
import { failureText } from './failure-text'
import styles from './read-state.module.css'
import { useLastingError } from './use-lasting-error'

type ReadStateProps = {
  read: { error: Error | null; isFetchedAfterMount: boolean; refetch: () => Promise<unknown> }
  loading?: string | null
  /** Says what couldn't be loaded. */
  failed: string
  /** In place of that where the server has no such thing. */
  missing?: React.ReactNode
  retryLabel?: string
  /** The page, or a step of the studio, has nothing else to show. */
  isWhole?: boolean
}

/**
 * Stands where a page shows what it reads, until that is there. A read that failed is made again by
 * itself; meanwhile it must look neither empty nor as if it were only on its way.
 */
export function ReadState(props: ReadStateProps) {
  const { read, loading = 'Loading…', failed, missing, retryLabel = 'Try again', isWhole } = props
  const error = useLastingError(read.error, read.isFetchedAfterMount)
  const [isTrying, setTrying] = useState(false)
  if (!error) {
    if (isWhole) return <StepLoading what={loading ?? ''} />
    return (
      loading && (
        <p role="status" data-loading="" className={styles.loading}>
          {loading}
        </p>
      )
    )
  }
  if (missing && error instanceof ApiError && error.status === 404) return missing
  async function tryAgain() {
    setTrying(true)
    await read.refetch()
    setTrying(false)
  }
  const why = failureText(error, 'Something went wrong.')
  const label = isTrying ? 'Trying…' : retryLabel
  if (isWhole) {
    return (
      <ErrorState title={failed} retryLabel={label} onRetry={tryAgain}>
        {why}
      </ErrorState>
    )
  }
  return (
    <div role="alert" className={styles.failed}>
      <p>
        {failed} <span>{why}</span>
      </p>
      <Button size="sm" onClick={tryAgain}>
        {label}
      </Button>
    </div>
  )
}
