import { existsSync } from 'node:fs'
import { basename, dirname, isAbsolute, join } from 'node:path'
import type { HandlerTable } from '../handlers'
import type { HostContext } from '../host-context'
import { installedManifestName } from '../sync/install-folder'

export function registerSettings(handlers: HandlerTable, { settings }: HostContext): void {
  handlers.handle('getSettings', () => settings.getSettings())
  handlers.handle('setSettings', (_caller, patch) => settings.saveSettings(patch))
  handlers.handle('setInstallLocation', (_caller, chosen) => {
    if (typeof chosen !== 'string' || !isAbsolute(chosen)) {
      throw new Error('An install location is the whole path of a folder.')
    }
    // Who has moved the game may point at the game itself.
    const isGame =
      basename(chosen) === 'TeskGolf' && existsSync(join(chosen, installedManifestName))
    const root = isGame ? dirname(chosen) : chosen
    return settings.saveSettings({
      installRoot: root,
      installDir: join(root, 'Plotwright'),
      gameInstallDir: join(root, 'TeskGolf'),
    })
  })
}
