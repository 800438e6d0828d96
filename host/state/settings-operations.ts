import { isAbsolute, join } from 'node:path'
import { claimFolder } from '../files/claim-folder'
import { nameFolder } from '../files/folder-failure'
import type { HandlerTable } from '../handlers'
import type { HostContext } from '../host-context'
import { doubtIfOpen } from './filled-folders'

export function registerSettings(handlers: HandlerTable, { settings }: HostContext): void {
  handlers.handle('getSettings', () => settings.getSettings())
  handlers.handle('setSettings', (_caller, patch) => settings.saveSettings(patch))
  handlers.handle('setInstallLocation', async (_caller, root) => {
    if (typeof root !== 'string' || !isAbsolute(root)) {
      throw new Error('An install location is the whole path of a folder.')
    }
    const folders = { installDir: join(root, 'Plotwright'), gameInstallDir: join(root, 'TeskGolf') }
    for (const folder of Object.values(folders)) {
      await doubtIfOpen(settings, folder)
      await claimFolder(folder).catch(error => {
        throw nameFolder(error, folder)
      })
    }
    return settings.saveSettings({ installRoot: root, ...folders })
  })
}
