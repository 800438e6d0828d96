import { type ReactNode, useEffect } from 'react'
import { Button } from '../../kit/button'
import { classNames } from '../../kit/class-names'
import { getBridge } from '../bridge'
import { ErrorBoundary } from './error-boundary'
import { ErrorMessageBox } from './error-message-box'
import styles from './errors.module.css'

export function RootErrorBoundary({ children }: { children: ReactNode }) {
  return (
    <ErrorBoundary label="app" fallback={error => <LauncherFailure error={error} />}>
      {children}
    </ErrorBoundary>
  )
}

function LauncherFailure({ error }: { error: Error }) {
  // An update that has just been installed gives way to the version before it.
  useEffect(() => {
    getBridge()
      ?.reportPageCrash()
      .catch(() => {})
  }, [])
  return (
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
  )
}
