import { exists } from '../files/exists'
import { doubtIfOpen } from '../state/filled-folders'
import type { SettingsStore } from '../state/settings'

/**
 * The editor project's folder, to work in. Fails where other people of this computer could exchange what is in it: a
 * link of theirs would lead whatever is written, deleted or published to any file of this player's.
 */
export async function ownProjectFolder(settings: SettingsStore): Promise<string> {
  const { installDir } = await settings.getSettings()
  const breach = (await exists(installDir)) && (await doubtIfOpen(settings, installDir))
  if (breach) throw new Error(breach)
  return installDir
}
