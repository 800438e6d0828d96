/**
 * Each version carries its maker's signature of all its files. An update starts only with that: anybody's archive
 * may have been unpacked over the launcher's folder, with a "newer version" in it.
 */
import { createHash, verify } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { lstat, readdir, readFile } from 'node:fs/promises'
import { join, relative } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { HostBuildConfig, ReleaseChannel } from '../../bridge/build-config'
import { makersKey, releaseTarget } from './release-record'

export const signatureName = 'signature'
/** The signature itself, and what launchers note there of a version's first start. */
const unsigned = [signatureName, 'failed', 'closed']

/** What a version's maker signs. */
export async function signedText(
  folder: string,
  version: string,
  channel: ReleaseChannel,
): Promise<string> {
  // Whoever the link leads to could change the version later.
  if (!(await lstat(folder)).isDirectory()) throw new Error(`${folder} is no folder`)
  const files: string[] = []
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    if (entry.isDirectory()) continue
    const path = join(entry.parentPath, entry.name)
    // No version is packaged with links, and reading a pipe would never end.
    if (!entry.isFile()) throw new Error(`${path} is no file`)
    const name = relative(folder, path)
    if (unsigned.includes(name)) continue
    const hash = createHash('sha256')
    await pipeline(createReadStream(path), hash)
    files.push(`${hash.digest('hex')} ${name}`)
  }
  return JSON.stringify([channel, releaseTarget, version, ...files.sort()])
}

export async function isAsSigned(
  folder: string,
  version: string,
  { updatePublicKey, releaseChannel }: Pick<HostBuildConfig, 'updatePublicKey' | 'releaseChannel'>,
): Promise<boolean> {
  try {
    const text = await signedText(folder, version, releaseChannel)
    const signature = await readFile(join(folder, signatureName), 'utf8')
    const key = makersKey(updatePublicKey)
    return verify(null, Buffer.from(text), key, Buffer.from(signature, 'base64'))
  } catch {
    return false
  }
}
