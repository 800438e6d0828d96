/** Makes the environment that holds the terrain tools, from nothing. */
import { mkdir, rm, rmdir, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, join } from 'node:path'
import type { TerrainEnvProgress } from '../../../bridge/types/terrain'
import { wordList } from '../../../bridge/word-list'
import { exists } from '../../files/exists'
import { runProgram } from '../../processes/run-program'
import { tempVariables } from '../temp-dirs'
import { binFolderOf, missingTerrainTools, type TerrainPlatform } from './environment-layout'
import { channelArguments, lockMarker } from './package-lock'
import { downloadPackageManager, packageManagerPath } from './package-manager'

/**
 * Lies in the root of a finished environment and holds the lockMarker of its list; getStatus
 * compares it with the list that applies now.
 */
export const markerFile = '.terrain-lock-version'

/** Made for building other programs, or for reading; no terrain program opens them. */
const unneeded = [
  'include',
  'Library/include',
  'share/doc',
  'share/man',
  'Library/share/doc',
  'Library/share/man',
  'conda-meta',
  'pkgs',
  'lib/cmake',
  'lib/pkgconfig',
  'Library/lib/cmake',
  'Library/lib/pkgconfig',
]

/**
 * A path that doesn't exist is no error. Where a file is still held open, as happens on Windows,
 * the removal is tried up to five more times before it fails.
 */
const remove = (path: string) =>
  rm(path, { recursive: true, force: true, maxRetries: 5, retryDelay: 300 })

/**
 * Fetches the package manager if it isn't there, creates the environment with one retry, trims it,
 * checks the tools and marks it as finished. Answers the folder with the programs, and throws when
 * a step that matters fails. Two runs at once would delete each other's folders; the caller has to
 * prevent that.
 */
export async function provisionEnvironment(options: {
  userDataFolder: string
  platform: TerrainPlatform
  lock: string
  packageManagerUrl: string
  send: (progress: TerrainEnvProgress) => void
}): Promise<string> {
  const { userDataFolder, platform, lock, send } = options
  const managerFolder = join(userDataFolder, 'micromamba')
  const manager = packageManagerPath(managerFolder)
  if (!(await exists(manager))) {
    send({ phase: 'micromamba', message: 'Downloading micromamba…' })
    await downloadPackageManager(manager, platform, options.packageManagerUrl)
  }

  const environment = join(userDataFolder, 'terrain-env')
  const lockFile = join(userDataFolder, 'terrain-env.lock')
  await writeFile(lockFile, lock)
  const packageRoot = await findPackageRoot(managerFolder)
  const cache = join(packageRoot, 'pkgs')
  const create = async () => {
    // Each attempt starts from an empty place, so a retry doesn't meet the half-made environment
    // of the first. It also removes the old marker, so a failed run can't pass for a finished one.
    await remove(environment)
    const creating = (message: string) => send({ phase: 'creating', message })
    const lastLines: string[] = []
    const onLine = (line: string) => {
      creating(line)
      lastLines.push(line)
      // Keeps the last 25 lines for the error message: of 30 printed lines, 6 to 30 remain.
      if (lastLines.length > 25) lastLines.shift()
    }
    const end = await runProgram(
      manager,
      ['create', '-y', '-p', environment, '--file', lockFile, ...channelArguments(lock)],
      {
        environment: {
          ...(await tempVariables(userDataFolder)),
          MAMBA_ROOT_PREFIX: packageRoot,
          // Its usual settings may lie where other users of a Windows machine can write them.
          MAMBA_NO_RC: 'true',
        },
        keep: 0,
        onLine,
        onErrorLine: onLine,
      },
    )
    // A program that never started has no exit code, so this comes before the check of the code.
    if (end.how === 'not started') throw new Error(end.errors)
    if (end.code !== 0) {
      const said = lastLines.length > 0 ? `\n${lastLines.join('\n')}` : ''
      throw new Error(`${basename(manager)} exited ${end.code ?? end.endedBy}${said}`)
    }
  }
  send({ phase: 'creating', message: 'Downloading GDAL/PDAL packages (~hundreds of MB)…' })
  try {
    await create()
  } catch {
    send({ phase: 'creating', message: 'Cleaning the package cache and retrying…' })
    // A damaged download in the cache would be used again and fail the same way, so the second
    // attempt fetches everything anew. If that fails too, its error goes to the caller.
    await remove(cache)
    await create()
  }

  send({ phase: 'pruning', message: 'Trimming environment…' })
  // Trimming just saves space, so a folder that can't be removed doesn't fail the setup.
  for (const folder of unneeded) await remove(join(environment, folder)).catch(() => {})

  const binFolder = binFolderOf(environment)
  // Checked after the trimming, so that a tool lost to it would be noticed too.
  const missing = await missingTerrainTools(binFolder)
  if (missing.length > 0) {
    const verb = missing.length === 1 ? 'is' : 'are'
    throw new Error(
      `The terrain tools were downloaded but ${wordList(missing)} ${verb} missing from them`,
    )
  }
  // Written last: an environment without the marker counts as not provisioned, so a run that
  // stopped anywhere above is done again.
  await writeFile(join(environment, markerFile), lockMarker(lock))
  await remove(cache).catch(() => {})
  // A short folder beside the player's own ones goes only when nothing else lies in it.
  if (packageRoot !== managerFolder) await rmdir(packageRoot).catch(() => {})
  return binFolder
}

/**
 * Windows refuses long paths, and packages hold deep folders: a short root is tried first. Not that of the
 * disk, where others could have put packages of theirs.
 */
async function findPackageRoot(managerFolder: string): Promise<string> {
  const short = join(homedir(), '.tg')
  // The probe comes second in the condition, so that other systems never get a `.tg` folder in the
  // home folder.
  return process.platform === 'win32' && (await canWriteTo(short)) ? short : managerFolder
}

/**
 * Tries it by really writing, and leaves `pkgs` in place on success. provisionEnvironment removes
 * that folder as its cache, and then the emptied root.
 */
async function canWriteTo(folder: string): Promise<boolean> {
  const packages = join(folder, 'pkgs')
  const probe = join(packages, '.write-test')
  try {
    await mkdir(packages, { recursive: true })
    await writeFile(probe, '')
    await rm(probe)
    return true
  } catch {
    return false
  }
}
