import * as Sentry from '@sentry/node'
import type { HostBuildConfig } from '../../bridge/build-config'
import { breadcrumbWithoutQueries } from '../../bridge/without-queries'
import type { DesktopShell } from '../shell/desktop-shell'
import type { AppIdentity } from '../state/app-identity'
import { linuxSessionTags } from './linux-session-tags'

/** The ends of the browser's processes that are faults, not somebody's wish. */
const reportedEndings = new Set(['abnormal-exit', 'launch-failed', 'integrity-failure', 'oom'])

export function crashReportEnvironment(config: HostBuildConfig, packaged: boolean): string {
  if (config.crashReportEnvironment) return config.crashReportEnvironment
  if (!packaged) return 'local'
  return config.releaseChannel === 'dev' ? 'dev' : 'production'
}

export function initCrashReporting(
  config: HostBuildConfig,
  identity: AppIdentity,
  shell: DesktopShell,
): void {
  if (!config.crashReportDsn) return
  Sentry.init({
    dsn: config.crashReportDsn,
    release: `tesk-golf-launcher@${identity.version}`,
    environment: crashReportEnvironment(config, identity.packaged),
    initialScope: {
      tags: {
        process: 'main',
        channel: config.releaseChannel,
        ...linuxSessionTags(shell.displayBackend()),
      },
    },
    beforeBreadcrumb: breadcrumbWithoutQueries,
    // Unhandled rejections are logged by the host, and the browser's deaths are told below.
    integrations: defaults =>
      defaults.filter(({ name }) => name !== 'OnUnhandledRejection' && name !== 'ChildProcess'),
  })
  shell.on('childProcessGone', (type, reason, exitCode) => {
    if (!reportedEndings.has(reason)) return
    Sentry.captureMessage(`The ${type} process ended: ${reason}`, {
      level: 'error',
      extra: { exitCode },
    })
  })
}

/** Names the installation in every later report. */
export function setCrashReportUser(installId: string): void {
  Sentry.setUser({ id: installId })
  Sentry.setTag('install_id', installId)
}
