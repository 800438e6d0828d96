/**
 * Which packages the terrain tools are installed from. A release ships an exact list per
 * platform (`resources/terrain-locks/`, written by scripts/lock-terrain-tools.mjs); without
 * one, the package manager chooses what fits the versions pinned here.
 */
import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { TerrainPlatform } from './environment-layout'
import pinnedVersions from './pinned-versions.json'

export async function packageLock(
  platform: TerrainPlatform,
  resourcesFolder: string,
): Promise<string> {
  const exact = join(resourcesFolder, 'terrain-locks', `${platform}.lock`)
  return readFile(exact, 'utf8').catch(() => pinnedPackages(platform))
}

export function pinnedPackages(platform: TerrainPlatform): string {
  const { python, ...others } = pinnedVersions
  const versions = { python: python[platform], ...others }
  return [
    `# platform: ${platform}`,
    '# Terrain tools (GDAL/PDAL): main packages',
    ...Object.entries(versions).map(([name, version]) => `${name}=${version}`),
    '',
  ].join('\n')
}

/** An exact list names each package's address; for another one a channel has to be searched. */
export const channelArguments = (lock: string) =>
  lock.includes('@EXPLICIT') ? [] : ['-c', 'conda-forge']

/** Tells whether an environment was made from this list. */
export const lockMarker = (lock: string) =>
  createHash('sha256').update(lock).digest('hex').slice(0, 12)
