import { useQueryClient } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { useLocation } from 'react-router'
import { Button } from '../../kit/button'
import { ErrorBoundary } from './error-boundary'
import { ErrorMessageBox } from './error-message-box'
import styles from './errors.module.css'
import { reportPageCrash } from './report-page-crash'

/** Keeps the shell alive when the page inside it fails. */
export function PageErrorBoundary({ children }: { children: ReactNode }) {
  const cache = useQueryClient()
  const { pathname } = useLocation()
  return (
    <ErrorBoundary
      label={`page ${pathname}`}
      resetKey={pathname}
      onCrash={reportPageCrash}
      fallback={(error, retry) => (
        <div role="alert" className={styles.failure}>
          <h1>This page stopped working</h1>
          <p>
            Something on it failed to show. The rest of the app still works: pick another page
            above, or try this one again.
          </p>
          <ErrorMessageBox error={error} />
          <Button
            variant="primary"
            title="Load this page again with fresh data"
            onClick={() => {
              // The failed page no longer reads anything, so its data is among these.
              cache.removeQueries({ type: 'inactive' })
              retry()
            }}
          >
            Try again
          </Button>
        </div>
      )}
    >
      {children}
    </ErrorBoundary>
  )
}
