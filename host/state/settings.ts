import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { LauncherSettings, SettingsPatch } from '../../bridge/types/settings'
import { isPlainObject } from '../../course/catalogs/json-value'
import { writeFileAtomically } from '../files/atomic-write'
import { withFolderInMessage } from '../files/folder-failure'
import { readJson } from '../files/read-json'

export interface SettingsStore {
  getSettings(): Promise<LauncherSettings>
  saveSettings(patch: SettingsPatch): Promise<LauncherSettings>
}

const kinds: Record<keyof LauncherSettings, 'string' | 'number'> = {
  installRoot: 'string',
  installDir: 'string',
  gameInstallDir: 'string',
  gameFeedUrl: 'string',
  enginePathOverride: 'string',
  exportOutputDir: 'string',
  terrainCondaBin: 'string',
  legacyInstallDir: 'string',
  legacyEnginePathOverride: 'string',
  lastKnownLat: 'number',
  lastKnownLon: 'number',
  lastKnownAt: 'string',
}

/** Every operation reads the settings: one value of a wrong type would stop them all. */
function misfit(fields: Record<string, unknown>): keyof LauncherSettings | undefined {
  const keys = Object.keys(kinds) as (keyof LauncherSettings)[]
  return keys.find(
    key => (fields[key] ?? undefined) !== undefined && typeof fields[key] !== kinds[key],
  )
}

export function createSettingsStore(options: {
  userDataFolder: string
  defaultFeedUrl: string
  retiredFeedUrl: string
}): SettingsStore {
  const { userDataFolder, defaultFeedUrl, retiredFeedUrl } = options
  const path = join(userDataFolder, 'settings.json')
  const temporary = `${path}.tmp`
  const defaults: LauncherSettings = {
    installRoot: userDataFolder,
    installDir: join(userDataFolder, 'Plotwright'),
    gameInstallDir: join(userDataFolder, 'TeskGolf'),
    gameFeedUrl: defaultFeedUrl,
  }
  let current: Promise<LauncherSettings> | undefined
  let lastSave: Promise<unknown> = Promise.resolve()

  const read = async (): Promise<LauncherSettings> => {
    // What a killed save has left.
    await rm(temporary, { force: true }).catch(() => {})
    const stored = await readJson(path)
    if (!isPlainObject(stored)) return { ...defaults }
    const fields = { ...stored }
    if (retiredFeedUrl && fields.gameFeedUrl === retiredFeedUrl) delete fields.gameFeedUrl
    for (let key = misfit(fields); key; key = misfit(fields)) delete fields[key]
    return withDefaults(fields)
  }
  const withDefaults = (fields: Record<string, unknown>) => {
    const given = Object.entries(fields).filter(
      ([, value]) => value !== undefined && value !== null,
    )
    return { ...defaults, ...Object.fromEntries(given) } as LauncherSettings
  }
  /** A default may be another one in the next version, or with another server. */
  const withoutDefaults = (settings: LauncherSettings) =>
    Object.fromEntries(
      Object.entries(settings).filter(
        ([key, value]) => value !== defaults[key as keyof LauncherSettings],
      ),
    )
  const getSettings = () => (current ??= read())

  return {
    getSettings,
    async saveSettings(patch) {
      if (!isPlainObject(patch)) throw new Error('Settings are saved as a record of named values.')
      const wrong = misfit(patch)
      if (wrong) throw new Error(`The setting ${wrong} must be a ${kinds[wrong]}.`)
      // One after another: each patch is merged over what the one before it left.
      const save = lastSave.then(async () => {
        const merged = withDefaults({ ...(await getSettings()), ...patch })
        const stored = JSON.stringify(withoutDefaults(merged), null, 2)
        await writeFileAtomically(path, stored, temporary).catch(error => {
          throw withFolderInMessage(error, userDataFolder)
        })
        current = Promise.resolve(merged)
        return merged
      })
      lastSave = save.catch(() => {})
      return save
    },
  }
}
