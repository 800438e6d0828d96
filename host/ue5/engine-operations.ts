import { requiredEngineFolder, requiredEngineGeneration } from '../../bridge/required-engine'
import type { HandlerTable } from '../handlers'
import type { HostContext } from '../host-context'
import {
  detectConfiguredEngine,
  hasLinuxBinaries,
  readEngineBuildVersion,
  resolveEngineRoot,
} from './engine-detection'

export function registerEngine(handlers: HandlerTable, host: HostContext): void {
  const { settings, shell } = host
  const detect = () => detectConfiguredEngine(host)

  handlers.handle('detectEngine', detect)

  handlers.handle('checkLinuxSupport', async () => {
    const { found, enginePath } = await detect()
    if (!found || !enginePath) return { supported: true, enginePath: null }
    return { supported: await hasLinuxBinaries(enginePath), enginePath }
  })

  handlers.handle('pickEngineDir', async () => {
    const folder = await shell.chooseFolder({
      title: `Locate your Unreal Engine ${requiredEngineGeneration} installation`,
      message: `Select the ${requiredEngineFolder} folder (the one that contains the Engine folder).`,
    })
    if (!folder) return { canceled: true, saved: false, engine: await detect() }
    const root = await resolveEngineRoot(folder)
    if (root) {
      await settings.saveSettings({ enginePathOverride: root })
      return { canceled: false, saved: true, engine: await detect() }
    }
    const identity = await readEngineBuildVersion(folder)
    return {
      canceled: false,
      saved: false,
      engine: {
        found: false,
        enginePath: identity ? folder : null,
        version: identity?.version ?? null,
        patchVersion: identity?.patch ?? null,
        source: identity ? 'override' : 'none',
      },
    }
  })
}
