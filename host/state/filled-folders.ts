import type { LauncherSettings } from '../../bridge/types/settings'
import { openFolderText } from '../files/claim-folder'
import { findOpenFolder } from '../files/open-folder'
import type { SettingsStore } from './settings'

/**
 * Whether this launcher has filled an install folder. Anybody can hand out one that says of itself that it holds
 * the game, with any program in it.
 */
export const isFilledHere = ({ filledFolders }: LauncherSettings, installDir: string) =>
  filledFolders.includes(installDir)

/**
 * What to tell a player if others may have exchanged a program in an install folder since this launcher filled it.
 * Nothing there is believed then until the next sync. Players move parts of the game to other disks, so the way goes to
 * the program itself.
 */
export async function doubtIfOpen(
  settings: SettingsStore,
  installDir: string,
  program = installDir,
): Promise<string | undefined> {
  const open = await findOpenFolder(program)
  if (!open) return undefined
  const { filledFolders } = await settings.getSettings()
  const sound = filledFolders.filter(folder => folder !== installDir)
  await settings.saveSettings({ filledFolders: sound })
  return openFolderText(open)
}
