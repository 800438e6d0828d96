import type { HandlerTable } from '../handlers'
import type { HostContext } from '../host-context'
import { AssetInboxWatcher } from './asset-inbox-watcher'
import { blenderEnvironment } from './blender/blender-environment'
import { blenderAddonStatus, createAddonInstaller } from './blender/install-addon'

const longestReason = 4000

/** Models that players send from Blender, and the add-on they send them with. */
export function registerAssets(handlers: HandlerTable, host: HostContext): void {
  const inbox = new AssetInboxWatcher(() => host.sendToEveryWindow('assetInboxChanged', null))
  inbox.start().catch(error => console.warn("[asset-inbox] can't watch the inbox:", error))
  host.shell.on('beforeQuit', () => inbox.stop())

  handlers.handle('listAssetInbox', () => inbox.list())
  handlers.handle('readAssetInboxFile', (_caller, name) => inbox.read(name))
  handlers.handle('removeAssetInboxFile', (_caller, name) => inbox.remove(name))
  handlers.handle('markAssetInboxFailed', (_caller, name, reason) => {
    if (typeof name !== 'string') return
    const text = typeof reason === 'string' ? reason : "It couldn't be uploaded."
    inbox.markFailed(name, text.slice(0, longestReason))
  })
  handlers.handle('retryAssetInboxFile', (_caller, name) => {
    if (typeof name === 'string') inbox.retry(name)
  })

  const environment = blenderEnvironment(host)
  const installAddonEverywhere = createAddonInstaller(environment)
  handlers.handle('getBlenderAddonStatus', () => blenderAddonStatus(environment))
  handlers.handle('installBlenderAddon', installAddonEverywhere)
}
