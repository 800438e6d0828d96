import { isAbsolute, join } from 'node:path'
import type { HandlerTable } from '../handlers'
import type { HostContext } from '../host-context'

export function registerSettings(handlers: HandlerTable, { settings }: HostContext): void {
  handlers.handle('getSettings', () => settings.getSettings())
  handlers.handle('setSettings', (_caller, patch) => settings.saveSettings(patch))
  handlers.handle('setInstallLocation', (_caller, root) => {
    if (typeof root !== 'string' || !isAbsolute(root)) {
      throw new Error('An install location is the whole path of a folder.')
    }
    return settings.saveSettings({
      installRoot: root,
      installDir: join(root, 'Plotwright'),
      gameInstallDir: join(root, 'TeskGolf'),
    })
  })
}
