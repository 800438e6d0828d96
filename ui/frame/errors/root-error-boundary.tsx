import type { ReactNode } from 'react'
import { Button } from '../../kit/button'
import { classNames } from '../../kit/class-names'
import { ErrorBoundary } from './error-boundary'
import { ErrorMessageBox } from './error-message-box'
import styles from './errors.module.css'
import { reportPageCrash } from './report-page-crash'

export function RootErrorBoundary({ children }: { children: ReactNode }) {
  return (
    <ErrorBoundary
      label="app"
      onCrash={reportPageCrash}
      fallback={error => (
        <main>
          <div role="alert" className={classNames(styles.failure, styles.window)}>
            <h1>The launcher hit an error</h1>
            <p>Reloading it gets you back to where you were.</p>
            <ErrorMessageBox error={error} />
            <Button
              variant="primary"
              title="Reload the launcher"
              onClick={() => window.location.reload()}
            >
              Reload
            </Button>
          </div>
        </main>
      )}
    >
      {children}
    </ErrorBoundary>
  )
}
