import { type ReactNode, useState } from 'react'
import { Button } from '../kit/button'
import { ApiError } from './api/request'
import { failureText } from './failure-text'
import styles from './read-state.module.css'
import { useLastingError } from './use-lasting-error'

type ReadStateProps = {
  read: { error: Error | null; isFetchedAfterMount: boolean; refetch: () => Promise<unknown> }
  loading?: ReactNode
  /** Says what couldn't be loaded. */
  failed: string
  /** In place of that where the server has no such thing. */
  missing?: ReactNode
}

/**
 * Stands where a page shows what it reads, until that is there. A read that failed is made again by
 * itself; meanwhile it must look neither empty nor as if it were only on its way.
 */
export function ReadState({ read, loading = 'Loading…', failed, missing }: ReadStateProps) {
  const error = useLastingError(read.error, read.isFetchedAfterMount)
  const [isTrying, setTrying] = useState(false)
  if (!error) {
    return (
      loading && (
        <p role="status" className={styles.loading}>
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
  return (
    <div role="alert" className={styles.failed}>
      <p>
        {failed} <span>{failureText(error, 'Something went wrong.')}</span>
      </p>
      <Button size="sm" onClick={tryAgain}>
        {isTrying ? 'Trying…' : 'Try again'}
      </Button>
    </div>
  )
}
