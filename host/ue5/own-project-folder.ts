import { doubtIfOpen, isFilledHere } from '../state/filled-folders'
import type { SettingsStore } from '../state/settings'
import { readInstalledManifest } from '../sync/install-folder'

/**
 * The editor project's folder, to work in. Fails where somebody else has made it, or other people of this computer
 * could exchange what is in it: a link of theirs would lead whatever is written, deleted or published to any file of
 * this player's.
 */
export async function ownProjectFolder(settings: SettingsStore): Promise<string> {
  const { installDir } = await settings.getSettings()
  const isBelieved = await isFilledHere(settings, installDir)
  if (!isBelieved || !(await readInstalledManifest(installDir))) {
    throw new Error('Plotwright project not found — sync the project first')
  }
  const breach = await doubtIfOpen(settings, installDir)
  if (breach) throw new Error(breach)
  return installDir
}
