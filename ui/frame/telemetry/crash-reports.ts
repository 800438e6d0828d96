/** Reports what breaks in the page, in builds that say where to. */
import { breadcrumbWithoutQueries } from '../../../bridge/without-queries'
import { getBridge } from '../bridge'
import { buildConfig } from '../build-config'
import { getSession } from '../session'

type Client = typeof import('./crash-client')

let client: Promise<Client> | undefined

export function startCrashReports(): void {
  if (!buildConfig.crashReportDsn || client) return
  // What breaks before the client is there would be lost, a failed start above all.
  const early: unknown[] = []
  const keep = (event: ErrorEvent) => early.push(event.error ?? event.message)
  const keepRejection = (event: PromiseRejectionEvent) => early.push(event.reason)
  window.addEventListener('error', keep)
  window.addEventListener('unhandledrejection', keepRejection)

  client = loadClient()
  client
    .then(({ captureException }) => {
      window.removeEventListener('error', keep)
      window.removeEventListener('unhandledrejection', keepRejection)
      for (const failure of early) captureException(failure)
    })
    .catch(() => {})
}

/** Loaded apart, to keep it out of the first screen's bundle. */
async function loadClient(): Promise<Client> {
  const [loaded, app] = await Promise.all([
    import('./crash-client'),
    getBridge()
      ?.getAppInfo()
      .catch(() => undefined),
  ])
  const { crashReportDsn, crashReportEnvironment, releaseChannel } = buildConfig
  const channel = releaseChannel === 'dev' ? 'dev' : 'production'
  loaded.init({
    dsn: crashReportDsn,
    environment: crashReportEnvironment || (app?.packaged === false ? 'local' : channel),
    ...(app && { release: `tesk-golf-launcher@${app.version}` }),
    beforeBreadcrumb: breadcrumbWithoutQueries,
    initialScope: { tags: { process: app ? 'renderer' : 'web', channel: releaseChannel } },
  })
  return loaded
}

export function reportCrash(failure: unknown): void {
  client?.then(({ captureException }) => captureException(failure)).catch(() => {})
}

/** Tells crash reports who is signed in now. */
export function setPageCrashReportUser(): void {
  client
    ?.then(({ setUser }) => {
      const user = getSession()?.user
      setUser(user ? { id: user.id } : null)
    })
    .catch(() => {})
}
