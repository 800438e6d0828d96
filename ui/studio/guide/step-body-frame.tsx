import { type ReactNode, Suspense } from 'react'
import { ErrorBoundary } from '../../frame/errors/error-boundary'
import { ErrorState } from '../../kit/error-state'
import { Spinner } from '../../kit/loading'
import styles from './step-states.module.css'

/** A step that fails leaves the others open. */
export function StepBodyFrame({ stepId, children }: { stepId: string; children: ReactNode }) {
  return (
    <ErrorBoundary
      label={`studio step ${stepId}`}
      resetKey={stepId}
      fallback={(error, retry) => (
        <ErrorState title="This step could not be shown" onRetry={retry}>
          {error.message}
        </ErrorState>
      )}
    >
      <Suspense fallback={<StepBusyLine what="Opening this step…" />}>{children}</Suspense>
    </ErrorBoundary>
  )
}

export function StepBusyLine({ what }: { what: string }) {
  return (
    <div className={styles.busy}>
      <Spinner label={what} />
      <span aria-hidden>{what}</span>
    </div>
  )
}
