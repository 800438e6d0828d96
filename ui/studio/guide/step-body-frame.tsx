import { type ReactNode, Suspense } from 'react'
import { ErrorBoundary } from '../../frame/errors/error-boundary'
import { StepLoading } from '../../kit/busy-note'
import { ErrorState } from '../../kit/error-state'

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
      <Suspense fallback={<StepLoading what="Opening this step…" />}>{children}</Suspense>
    </ErrorBoundary>
  )
}
