import type { AppUpdateStatus } from '../../bridge/types/app'
import { errorMessage } from '../error-message'
import type { HandlerTable } from '../handlers'
import type { HostContext } from '../host-context'

export interface AppUpdater {
  register(handlers: HandlerTable): void
  startAppUpdater(): void
}

/** Follows the update service and tells every page how far the launcher's own update is. */
export function createAppUpdater(
  host: Pick<HostContext, 'identity' | 'shell' | 'sendToEveryWindow'>,
): AppUpdater {
  const { version, packaged } = host.identity
  const { updater } = host.shell
  const initial: AppUpdateStatus = { state: 'idle', version, supported: false }
  let status = initial
  let listening = false

  function broadcastAppUpdateStatus(change: Partial<AppUpdateStatus>): void {
    status = { ...status, ...change }
    if (status.error === undefined) delete status.error
    host.sendToEveryWindow('appUpdateStatus', status)
  }

  function attachUpdateListeners(): void {
    if (listening) return
    listening = true
    updater.on('error', error => {
      console.error('[updater] error:', error)
      broadcastAppUpdateStatus({ state: 'error', error: errorMessage(error) })
    })
    updater.on('checking', () => broadcastAppUpdateStatus({ state: 'checking', error: undefined }))
    updater.on('available', latestVersion => {
      console.log(`[updater] update available: ${latestVersion}`)
      broadcastAppUpdateStatus({ state: 'available', latestVersion, error: undefined })
    })
    updater.on('notAvailable', () => {
      console.log('[updater] app is up to date')
      broadcastAppUpdateStatus({ state: 'not-available', error: undefined })
    })
    updater.on('progress', percent =>
      broadcastAppUpdateStatus({ state: 'downloading', percent: Math.round(percent) }),
    )
    updater.on('downloaded', latestVersion => {
      console.log(`[updater] downloaded ${latestVersion} — will install on quit`)
      broadcastAppUpdateStatus({
        state: 'downloaded',
        latestVersion,
        percent: 100,
        error: undefined,
      })
    })
  }

  async function checkAppUpdate(): Promise<AppUpdateStatus> {
    if (!packaged) {
      status = initial
      return status
    }
    attachUpdateListeners()
    broadcastAppUpdateStatus({ state: 'checking', error: undefined })
    await updater
      .checkForUpdates()
      .catch(error => broadcastAppUpdateStatus({ state: 'error', error: errorMessage(error) }))
    return status
  }

  return {
    register(handlers) {
      handlers.handle('getAppInfo', () => ({ version, packaged }))
      handlers.handle('getAppUpdateStatus', () => {
        // Every page asks for it as it appears.
        updater.notePage()
        return status
      })
      handlers.handle('reportPageCrash', () => updater.notePageCrash())
      handlers.handle('checkAppUpdate', checkAppUpdate)
      handlers.handle('quitAndInstallApp', async () => {
        if (!packaged) return
        const [window] = host.shell.windows()
        if (!window || (await window.close())) await updater.quitAndInstall()
      })
    },
    startAppUpdater() {
      if (!packaged) return
      status = { ...status, supported: true }
      updater.autoDownload = true
      updater.installOnQuit = true
      attachUpdateListeners()
      updater.checkForUpdates().catch(error => {
        console.error('[updater] check failed:', error)
        broadcastAppUpdateStatus({ state: 'error', error: errorMessage(error) })
      })
    },
  }
}
