import { join } from 'node:path'
import type { ReleaseChannel } from '../../bridge/build-config'
import type { LauncherSettings } from '../../bridge/types/settings'

/** Every game operation starts from this folder. */
export function gameFolder(settings: LauncherSettings, userDataFolder: string): string {
  return settings.gameInstallDir || join(userDataFolder, 'TeskGolf')
}

export function exportsDir(settings: LauncherSettings): string {
  return settings.exportOutputDir || join(settings.installDir, 'Saved', 'CourseExports')
}

export function feedPointerFileName(channel: ReleaseChannel): string {
  return channel === 'dev' ? 'dev.json' : 'latest.json'
}
