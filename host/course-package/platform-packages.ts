import { basename } from 'node:path'
import { type GamePlatformName, gamePlatformName } from '../sync/content-source'
import { readZipDirectory, readZipEntry } from '../zip/read-zip'
import { type StoredZipInput, storedZipSize, writeStoredZip } from '../zip/write-stored-zip'
import type { ZipEntry } from '../zip/zip-records'
import { courseDefinitionName, findCourseDefinition } from './course-definition'

const platforms: GamePlatformName[] = ['Windows', 'Linux', 'Mac']

/** One platform's part of a cooked course, as a zip that can be streamed again and again. */
export interface PlatformPackage {
  platform: GamePlatformName
  fileName: string
  /** Exact, so that an upload can declare it. */
  sizeBytes: number
  openStream(): AsyncIterable<Uint8Array>
}

export async function splitPlatformPackages(zipPath: string): Promise<PlatformPackage[]> {
  const entries = await readZipDirectory(zipPath)
  const definition = findCourseDefinition(entries)
  const shared: StoredZipInput[] = definition
    ? [{ name: courseDefinitionName, bytes: await readZipEntry(zipPath, definition) }]
    : []
  const baseName = basename(zipPath).replace(/\.zip$/i, '')
  const copied = (entry: ZipEntry): StoredZipInput => ({
    name: fileNameOf(entry),
    fromZip: zipPath,
    entry,
  })

  return platforms.flatMap(platform => {
    const suffix = `-${platform.toLowerCase()}.pak`
    const pak = entries.find(entry => entry.name.toLowerCase().endsWith(suffix))
    if (!pak) return []
    const stem = fileNameOf(pak).toLowerCase().slice(0, -'.pak'.length)
    const companions = entries.filter(entry => {
      const name = fileNameOf(entry).toLowerCase()
      return name.startsWith(stem) && /\.(utoc|ucas)$/.test(name)
    })
    const inputs = [copied(pak), ...companions.map(copied), ...shared]
    return [
      {
        platform,
        fileName: `${baseName}-${platform}.zip`,
        sizeBytes: storedZipSize(inputs),
        openStream: () => writeStoredZip(inputs),
      },
    ]
  })
}

/** Zips made on Windows may have its separators. */
export const fileNameOf = ({ name }: ZipEntry) => name.replace(/^.*[/\\]/s, '')

/** What the names of the other platforms' package files hold, in lower case. */
export function otherPlatformMarkers(): string[] {
  return platforms
    .filter(platform => platform !== gamePlatformName())
    .map(platform => `-${platform.toLowerCase()}.`)
}

/** Beside each file, a Mac may pack another whose name begins with "._". */
export function isPackageFile(lowerCaseName: string): boolean {
  return !lowerCaseName.startsWith('._') && /\.(pak|utoc|ucas|sig)$/.test(lowerCaseName)
}
