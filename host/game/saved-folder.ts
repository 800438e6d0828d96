/**
 * Where the game keeps its data. Everything that host and game exchange lies in its
 * `Saved` folder, which is looked up anew each time: the game may come or go meanwhile.
 */
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, dirname, extname, join } from 'node:path'
import type { ReleaseChannel } from '../../bridge/build-config'
import type { GameTarget } from '../../bridge/types/game'
import type { HostContext } from '../host-context'
import type { AppIdentity } from '../state/app-identity'
import { gamePlatformName } from '../sync/content-source'
import { readInstalledManifest } from '../sync/install-folder'

export type GameSavedDir =
  | { ok: true; savedDir: string; projectName: string; target: GameTarget }
  | { ok: false; error: string }

export type GameChannel = ReleaseChannel | 'local'

type GameBuild = Pick<HostContext, 'identity' | 'buildConfig' | 'resourcesFolder'>

export function gameChannel({ identity, buildConfig }: GameBuild): GameChannel {
  return identity.packaged ? buildConfig.releaseChannel : 'local'
}

export async function resolveGameSavedDir(
  gameDir: string,
  build: GameBuild,
): Promise<GameSavedDir> {
  if (!build.identity.packaged) {
    const game = join(developmentPackage(build), 'TeskGolf')
    if (existsSync(game)) {
      const savedDir = join(game, 'Saved')
      return { ok: true, savedDir, projectName: 'TeskGolf', target: 'dev-package' }
    }
  }
  const entrypoint = (await readInstalledManifest(gameDir))?.entrypoint
  if (!entrypoint) {
    return { ok: false, error: 'Game is not installed yet — install/update the game first.' }
  }
  const projectName = programName(entrypoint)
  const userFolder = gameUserFolder(projectName, gameChannel(build), build.identity)
  return { ok: true, savedDir: join(userFolder, 'Saved'), projectName, target: 'installed' }
}

/** The game's sources lie beside the launcher's. */
function developmentPackage({ resourcesFolder }: GameBuild): string {
  const sources = dirname(dirname(resourcesFolder))
  return join(sources, 'TeskGolf', 'Packages', 'Development', gamePlatformName())
}

export function programName(executable: string): string {
  return basename(executable, extname(executable))
}

/** The game's per-user folder. Every channel has its own, so that their data never mix. */
export function gameUserFolder(
  projectName: string,
  channel: GameChannel,
  identity: Pick<AppIdentity, 'agentName' | 'localProdProfile'>,
): string {
  const suffixes = {
    prod: '',
    dev: '-Dev',
    local: `-${identity.agentName ?? (identity.localProdProfile ? 'LocalProd' : 'Local')}`,
  }
  return join(userDataRoot(), projectName + suffixes[channel])
}

function userDataRoot(): string {
  switch (process.platform) {
    case 'win32':
      return process.env.LOCALAPPDATA ?? join(homedir(), 'AppData', 'Local')
    case 'darwin':
      return join(homedir(), 'Library', 'Application Support', 'Epic')
    default:
      return join(homedir(), '.config', 'Epic')
  }
}
