/** Every Blender of the machine, with the folder that its add-ons go into. */
import { readFile, realpath, stat } from 'node:fs/promises'
import { dirname, join, normalize } from 'node:path'
import type { BlenderInstall } from '../../../bridge/types/assets'
import { exists } from '../../files/exists'
import { subfoldersOf } from '../../files/subfolders'
import { blenderCandidates, splitPathList } from './blender-candidates'
import { addonName, type BlenderEnvironment } from './blender-environment'

/**
 * The patch number is left out, since Blender's folders are named by these two: 4.4.1 counts as
 * 4.4.
 */
type Version = [major: number, minor: number]

const oldestSupported: Version = [4, 2]
const versionLimitMs = 30_000

/**
 * Negative if `a` is older. Comparing numbers puts 4.10 after 4.9, where comparing text would not.
 */
const compare = (a: Version, b: Version) => a[0] - b[0] || a[1] - b[1]

/**
 * Gives one install for each major and minor version, newest first. Paths in TESKGOLF_BLENDER_EXES
 * replace the search altogether; if it is unset or blank, the usual places are tried. Candidates
 * are looked at in turn, so the first with a version keeps it.
 */
export async function findBlenderInstalls(machine: BlenderEnvironment): Promise<BlenderInstall[]> {
  const chosen = splitPathList(machine.env.TESKGOLF_BLENDER_EXES, machine.platform)
  const tried = new Set<string>()
  const found = new Map<string, { exe: string; version: Version }>()
  for (const exe of chosen.length > 0 ? chosen : await blenderCandidates(machine)) {
    // The key only serves to spot repeats; `exe` keeps its own spelling for starting the program.
    const key = normalize(exe).toLowerCase()
    if (tried.has(key)) continue
    tried.add(key)
    // `stat` follows links, so a link to a program counts. A missing path or a folder is skipped
    // before anything is started.
    const isFile = await stat(exe).then(
      facts => facts.isFile(),
      () => false,
    )
    const version = isFile ? await blenderVersionOf(machine, exe) : undefined
    if (version && !found.has(version.join('.'))) found.set(version.join('.'), { exe, version })
  }
  const newestFirst = [...found.values()].sort((a, b) => compare(b.version, a.version))
  return Promise.all(
    newestFirst.map(async ({ exe, version }) => {
      const text = version.join('.')
      const addonDir = join(await blenderAddonsDir(machine, text, exe), addonName)
      return {
        version: text,
        exe,
        supported: compare(version, oldestSupported) >= 0,
        addonDir,
        installedVersion: await readAddonVersion(addonDir),
      }
    }),
  )
}

/** Blender keeps its files in a folder named by its version; asking it takes seconds. */
async function blenderVersionOf(
  { platform, run }: BlenderEnvironment,
  exe: string,
): Promise<Version | undefined> {
  // The program on PATH may be a link, such as `/usr/bin/blender` into `/opt/blender`. The version
  // folders lie beside its target.
  const folder = dirname(await realpath(exe).catch(() => exe))
  const places =
    platform === 'darwin'
      ? [join(folder, '..', 'Resources')]
      : [folder, ...(platform === 'win32' ? [] : [join(folder, '..', 'share', 'blender')])]
  // A name must be exactly two numbers: `4.2` counts, `portable` and `4.2.1` don't.
  const versions = (await Promise.all(places.map(subfoldersOf)))
    .flat()
    .flatMap(name => parseVersion(/^(\d+)\.(\d+)$/.exec(name)))
  // Undefined if no folder matched, and only then is the program started.
  const highest = versions.sort(compare).at(-1)
  if (highest) return highest
  // A tool that fails or runs too long needs no case of its own: without `Blender 4.2` or the like
  // in its output there is no version, and the caller drops it.
  const { stdout, stderr } = await run(exe, ['--version'], versionLimitMs)
  return parseVersion(/Blender (\d+)\.(\d+)/.exec(stdout + stderr))[0]
}

/**
 * Returns a list of one or none, so that flatMap leaves out names that didn't match.
 */
const parseVersion = (match: RegExpExecArray | null): Version[] =>
  match ? [[Number(match[1]), Number(match[2])]] : []

async function blenderAddonsDir(
  { platform, env, home }: BlenderEnvironment,
  version: string,
  exe: string,
): Promise<string> {
  // The environment goes first, then a portable folder, then the user's folder for this version.
  // The first two paths have no version in them, so Blenders of different versions then share one
  // add-on folder.
  if (env.BLENDER_USER_SCRIPTS) return join(env.BLENDER_USER_SCRIPTS, 'addons')
  if (env.BLENDER_USER_RESOURCES) return join(env.BLENDER_USER_RESOURCES, 'scripts', 'addons')
  const portable = join(dirname(exe), 'portable')
  if (platform !== 'darwin' && (await exists(portable))) return join(portable, 'scripts', 'addons')
  const inVersion = [version, 'scripts', 'addons']
  if (platform === 'win32') {
    const data = env.APPDATA ?? join(home, 'AppData', 'Roaming')
    return join(data, 'Blender Foundation', 'Blender', ...inVersion)
  }
  if (platform === 'darwin') {
    return join(home, 'Library', 'Application Support', 'Blender', ...inVersion)
  }
  return join(env.XDG_CONFIG_HOME || join(home, '.config'), 'blender', ...inVersion)
}

/**
 * Null stands both for no add-on and for one whose version can't be read.
 */
export async function readAddonVersion(folder: string): Promise<string | null> {
  const text = await readFile(join(folder, '__init__.py'), 'utf8').catch(() => '')
  // Group 1 is the opening quote, which must close the word too, so the numbers are groups 2 to 4:
  // `'version' : ( 1, 3, 0 )` becomes `1.3.0`.
  const match = /(["'])version\1\s*:\s*\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)\s*\)/.exec(text)
  return match ? match.slice(2, 5).map(Number).join('.') : null
}
