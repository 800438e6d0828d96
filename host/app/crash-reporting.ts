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

/** Answers how to name the installation in every later report. */
export async function initCrashReporting(
  config: HostBuildConfig,
  identity: AppIdentity,
  shell: DesktopShell,
): Promise<(installId: string) => void> {
  if (!config.crashReportDsn) return () => {}
  // Loaded apart: most builds name nobody to report to, and start sooner without it.
  const client = await import('./crash-client')
  client.init({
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
  })
  shell.on('childProcessGone', (type, reason, exitCode) => {
    if (!reportedEndings.has(reason)) return
    client.captureMessage(`The ${type} process ended: ${reason}`, {
      level: 'error',
      extra: { exitCode },
    })
  })
  return installId => {
    client.setUser({ id: installId })
    client.setTag('install_id', installId)
  }
}
