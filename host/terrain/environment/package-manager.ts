/** The small program that installs the terrain tools: fetched once, and only as published. */
import { createHash } from 'node:crypto'
import { chmod, mkdir, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { exists } from '../../files/exists'
import { movePatiently } from '../../files/move-patiently'
import { httpRequest } from '../../network/http-request'
import type { TerrainPlatform } from './environment-layout'

/**
 * This address and the digests below belong to one release, so changing the version here needs the
 * digests of the same files.
 */
const published = 'https://github.com/mamba-org/micromamba-releases/releases/download/2.8.1-0'

/**
 * SHA-256 of each platform's program, used when the configured address brings no digest of its
 * own.
 */
const digests: Record<TerrainPlatform, string> = {
  'linux-64': '9689782d863c05a1bf5d2d371ba527104e7a4eb4310c1637d8653b751aed9c82',
  'osx-arm64': 'de71a646b73af92dd663e6ddc78993a6a4d47ea28b5d8908c3cc2b9c3077e528',
  'win-64': '8a51f88ec02600488ea20c3acd93fbd4da6c0f03fc499aa53fd234c6749b94b0',
}

export function packageManagerPath(folder: string): string {
  return process.platform === 'win32'
    ? join(folder, 'Library', 'bin', 'micromamba.exe')
    : join(folder, 'bin', 'micromamba')
}

export async function downloadPackageManager(
  path: string,
  platform: TerrainPlatform,
  configuredUrl: string,
): Promise<void> {
  const [address, ownDigest] = (configuredUrl || published).split('#')
  const extension = platform === 'win-64' ? '.exe' : ''
  const answer = await httpRequest(`${address}/micromamba-${platform}${extension}`)
  if (!answer.ok) {
    answer.discard()
    throw new Error(`micromamba download failed (${answer.status})`)
  }
  const pieces: Uint8Array[] = []
  for await (const piece of answer.body) pieces.push(piece)
  const bytes = Buffer.concat(pieces)
  // It runs with the player's rights: nothing but the program that was published may.
  const digest = createHash('sha256').update(bytes).digest('hex')
  // Compared while the bytes are still in memory: on a mismatch no folder or file has been made
  // yet.
  if (digest !== (ownDigest || digests[platform])) {
    throw new Error('micromamba download failed: the file is not the one that was published')
  }

  await mkdir(dirname(path), { recursive: true })
  // Written under another name first, because provisionEnvironment takes the mere presence of
  // `path` as a finished download. An interrupted write leaves just the `.download` file, and the
  // next run fetches again.
  const temporary = `${path}.download`
  await writeFile(temporary, bytes)
  if (process.platform !== 'win32') await chmod(temporary, 0o755)
  await rm(path, { force: true })
  await movePatiently(temporary, path)
  if (!(await exists(path))) throw new Error('micromamba not found after download')
}
