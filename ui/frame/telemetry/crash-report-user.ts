import { buildConfig } from '../build-config'
import { getSession } from '../session'

/** Tells crash reports who is signed in now. */
export function setPageCrashReportUser(): void {
  if (!buildConfig.crashReportDsn) return
  // Loaded apart, to keep the client out of the first screen's bundle.
  import('@sentry/react')
    .then(({ setUser }) => {
      const user = getSession()?.user
      setUser(user ? { id: user.id } : null)
    })
    .catch(() => {})
}
