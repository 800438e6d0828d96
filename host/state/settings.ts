import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { LauncherSettings, SettingsPatch } from '../../bridge/types/settings'
import { writeFileAtomically } from '../files/atomic-write'

export interface SettingsStore {
  getSettings(): Promise<LauncherSettings>
  saveSettings(patch: SettingsPatch): Promise<LauncherSettings>
}

export function createSettingsStore(options: {
  userDataFolder: string
  defaultFeedUrl: string
  retiredFeedUrl: string
}): SettingsStore {
  const { userDataFolder, defaultFeedUrl, retiredFeedUrl } = options
  const path = join(userDataFolder, 'settings.json')
  const defaults: LauncherSettings = {
    installRoot: userDataFolder,
    installDir: join(userDataFolder, 'Plotwright'),
    gameInstallDir: join(userDataFolder, 'TeskGolf'),
    gameFeedUrl: defaultFeedUrl,
  }
  let current: Promise<LauncherSettings> | undefined
  let lastSave: Promise<unknown> = Promise.resolve()

  const read = async (): Promise<LauncherSettings> => {
    const stored = await readFile(path, 'utf8')
      .then(text => JSON.parse(text) as unknown)
      .catch(() => undefined)
    if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) {
      return { ...defaults }
    }
    const fields = { ...stored } as Partial<LauncherSettings>
    if (retiredFeedUrl && fields.gameFeedUrl === retiredFeedUrl) delete fields.gameFeedUrl
    return { ...defaults, ...fields }
  }
  const getSettings = () => (current ??= read())

  return {
    getSettings,
    saveSettings(patch) {
      // One after another: each patch is merged over what the one before it left.
      const save = lastSave.then(async () => {
        const merged = { ...(await getSettings()), ...patch } as LauncherSettings
        for (const key of Object.keys(merged) as (keyof LauncherSettings)[]) {
          if (merged[key] === undefined) delete merged[key]
        }
        const temporary = `${path}.${process.pid}.tmp`
        await writeFileAtomically(path, JSON.stringify(merged, null, 2), temporary)
        current = Promise.resolve(merged)
        return merged
      })
      lastSave = save.catch(() => {})
      return save
    },
  }
}
