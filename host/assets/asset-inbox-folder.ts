/** The folder into which Blender's add-on sends models. */
import { mkdir, readdir, readFile, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { AssetInboxItem } from '../../bridge/types/assets'
import { customAssetLimits } from '../../course/sources/map/custom-assets'
import { privateFolderOptions } from '../files/private-folder'

/** Models shrink on their way into the game, so larger ones are welcome here. */
const largestMegabytes = (8 * customAssetLimits.maxBytes) / 1024 ** 2

export function assetInboxFolder(
  platform: NodeJS.Platform = process.platform,
  env: NodeJS.ProcessEnv = process.env,
  home = homedir(),
): string {
  const data =
    platform === 'win32'
      ? (env.LOCALAPPDATA ?? join(home, 'AppData', 'Local'))
      : platform === 'darwin'
        ? join(home, 'Library', 'Application Support')
        : env.XDG_DATA_HOME || join(home, '.local', 'share')
  return join(data, 'TeskGolf', 'AssetInbox')
}

export function inboxPath(folder: string, name: unknown): string {
  if (typeof name !== 'string' || !/^[^.\\/:*?"<>|\0][^\\/:*?"<>|\0]*\.glb$/i.test(name)) {
    throw new Error('Not a file in the asset inbox')
  }
  return join(folder, name)
}

/** The models there, newest first; whether they are complete, the watcher knows. */
export async function listInboxFolder(folder: string): Promise<AssetInboxItem[]> {
  await mkdir(folder, privateFolderOptions)
  const names = (await readdir(folder)).filter(name => /^[^.].*\.glb$/i.test(name))
  const items = await Promise.all(
    names.map(async name => {
      const found = await stat(join(folder, name)).catch(() => undefined)
      if (!found?.isFile()) return []
      return [{ name, bytes: found.size, modifiedMs: found.mtimeMs, ready: true, failure: null }]
    }),
  )
  return items.flat().sort((a, b) => b.modifiedMs - a.modifiedMs)
}

export async function readInboxFile(folder: string, name: unknown): Promise<Uint8Array> {
  const path = inboxPath(folder, name)
  if ((await stat(path)).size > largestMegabytes * 1024 ** 2) {
    throw new Error(`${name} is over ${largestMegabytes} MB`)
  }
  return readFile(path)
}
