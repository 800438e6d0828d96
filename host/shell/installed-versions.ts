/**
 * The folder of a packaged launcher. It holds the start script, a file `current` with the version that
 * the script starts, and each version in a folder of its own. An update is named in `next` until it has
 * been tried.
 */
import { chmod, readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { writeFileAtomically } from '../files/atomic-write'
import { isFileNameComponent } from '../files/file-name-component'
import { startDetached } from './system/start-detached'

export const versionFolder = (installFolder: string, version: string) =>
  join(installFolder, 'versions', version)

const runtimeName = process.platform === 'win32' ? 'tesk-golf.exe' : 'tesk-golf'

/** What a version is started with: its runtime, and the program for that. */
export const programIn = (folder: string) =>
  [join(folder, runtimeName), join(folder, 'app', 'host.js')] as const

export async function holdsProgram(folder: string): Promise<boolean> {
  const found = await Promise.all(programIn(folder).map(path => stat(path).catch(() => null)))
  return found.every(file => file && file.size > 0)
}

export const canStart = async (installFolder: string, version: string) =>
  isFileNameComponent(version) && (await holdsProgram(versionFolder(installFolder, version)))

export function startVersion(
  installFolder: string,
  version: string,
  args: string[],
): Promise<void> {
  const [runtime, program] = programIn(versionFolder(installFolder, version))
  return startDetached(runtime, [program, ...args])
}

/** Marks a version that did not start. */
export const failureMark = (folder: string) => join(folder, 'failed')

type NameFile = 'current' | 'next'

export const readName = (installFolder: string, file: NameFile) =>
  readFile(join(installFolder, file), 'utf8').then(
    text => text.trim(),
    () => '',
  )

export async function writeName(
  installFolder: string,
  file: NameFile,
  version: string,
): Promise<void> {
  const path = join(installFolder, file)
  await writeFileAtomically(path, `${version}\n`, `${path}.${process.pid}.tmp`)
  // Others who share this folder read it, too, whatever this user keeps to themselves.
  await chmod(path, 0o644)
}
