/** Where a Blender may be, by system; none of the places need exist. */
import { readFile } from 'node:fs/promises'
import { join, normalize } from 'node:path'
import { subfoldersOf } from '../../files/subfolders'
import { registryQuery } from '../../processes/registry-query'
import type { BlenderEnvironment } from './blender-environment'

/**
 * Milliseconds allowed for one registry query. A Windows search makes three: two for the Uninstall
 * keys and one for Steam.
 */
const registryLimitMs = 15_000

/** Entries of a list of paths such as PATH. */
export function splitPathList(text: string | undefined, platform: NodeJS.Platform): string[] {
  // Undefined text gives an empty list. Spaces are trimmed before the quotes, or a quote behind a
  // space would stay: on Windows ` "C:\a b" ;;` becomes the single entry `C:\a b`, its inner space
  // kept.
  return (text ?? '')
    .split(platform === 'win32' ? ';' : ':')
    .map(entry => entry.trim().replace(/^"|"$/g, ''))
    .filter(entry => entry !== '')
}

/**
 * Collects the values called `name` from the query's printed text, several if `more` widens the
 * search to subkeys. A query that ends with a code other than 0, such as one for an absent key,
 * counts as no values.
 */
async function registryValues(
  { run }: BlenderEnvironment,
  key: string,
  name: string,
  more: string[] = [],
): Promise<string[]> {
  const { code, stdout } = await run(...registryQuery(key, ...more, '/v', name), registryLimitMs)
  if (code !== 0) return []
  // `name` goes into the pattern unescaped, so it must hold no characters special to regular
  // expressions. The lazy group leaves trailing spaces and a carriage return out of the value.
  const line = new RegExp(`^\\s*${name}\\s+REG_(?:EXPAND_)?SZ\\s+(.*?)\\s*$`, 'gim')
  return [...stdout.matchAll(line)].map(match => match[1]!)
}

/** Steam spreads its games over libraries on several disks. */
async function steamLibraries(steam: string): Promise<string[]> {
  const list = join(steam, 'steamapps', 'libraryfolders.vdf')
  const text = await readFile(list, 'utf8').catch(() => '')
  // The file doubles its backslashes: `D:\\Games` there means `D:\Games`.
  const others = [...text.matchAll(/"path"\s+"([^"]*)"/gi)].map(match =>
    match[1]!.replaceAll('\\\\', '\\'),
  )
  // The Steam folder stays in the list even if the file can't be read. The file may name that
  // folder too, so paths are normalized before the set drops repeats.
  return [...new Set([steam, ...others].map(normalize))]
}

const steamBlender = async (steam: string, ...program: string[]) =>
  (await steamLibraries(steam)).map(library =>
    join(library, 'steamapps', 'common', 'Blender', ...program),
  )

/**
 * The order matters: of two Blenders with the same version, findBlenderInstalls keeps the one
 * listed first. Program folders thus win over the registry, then come Steam and PATH.
 */
async function onWindows(machine: BlenderEnvironment): Promise<string[]> {
  const { env, platform } = machine
  const found: string[] = []
  const programFolders = [env.ProgramFiles, env.ProgramW6432, env['ProgramFiles(x86)']]
  // ProgramFiles and ProgramW6432 are often the same folder, which the set lets through once.
  for (const folder of new Set(programFolders.filter(folder => folder !== undefined))) {
    const foundation = join(folder, 'Blender Foundation')
    for (const name of await subfoldersOf(foundation)) {
      found.push(join(foundation, name, 'blender.exe'))
    }
  }
  for (const root of ['HKLM', 'HKCU']) {
    const key = [root, 'SOFTWARE', 'Microsoft', 'Windows', 'CurrentVersion', 'Uninstall'].join('\\')
    // Installed programs have subkeys of their own below Uninstall, hence `/s`.
    const folders = await registryValues(machine, key, 'InstallLocation', ['/s'])
    for (const folder of folders) {
      // The query returns the folders of other programs as well: `Apps/Blender 4.3` passes,
      // `Apps/Paint` doesn't.
      if (/blender/i.test(folder)) found.push(join(folder, 'blender.exe'))
    }
  }
  for (const steam of await registryValues(machine, 'HKCU\\Software\\Valve\\Steam', 'SteamPath')) {
    found.push(...(await steamBlender(steam, 'blender.exe')))
  }
  // process.env ignores case on Windows but a plain object doesn't, so both spellings are tried.
  const onPath = splitPathList(env.PATH ?? env.Path, platform)
  return [...found, ...onPath.map(folder => join(folder, 'blender.exe'))]
}

async function onMac({ env, home, platform }: BlenderEnvironment): Promise<string[]> {
  const found: string[] = []
  for (const folder of ['/Applications', join(home, 'Applications')]) {
    for (const name of await subfoldersOf(folder)) {
      if (!/^blender.*\.app$/i.test(name)) continue
      found.push(join(folder, name, 'Contents', 'MacOS', 'Blender'))
    }
  }
  const steam = join(home, 'Library', 'Application Support', 'Steam')
  const inSteam = await steamBlender(steam, 'Blender.app', 'Contents', 'MacOS', 'Blender')
  const onPath = splitPathList(env.PATH, platform).map(folder => join(folder, 'blender'))
  return [...found, ...inSteam, ...onPath]
}

async function onLinux({ env, home, platform }: BlenderEnvironment): Promise<string[]> {
  // With `||`, an empty XDG_DATA_HOME falls back to the home folder as an unset one does.
  const data = env.XDG_DATA_HOME || join(home, '.local', 'share')
  return [
    ...splitPathList(env.PATH, platform).map(folder => join(folder, 'blender')),
    '/snap/bin/blender',
    ...(await steamBlender(join(data, 'Steam'), 'blender')),
  ]
}

/**
 * Platforms other than Windows and macOS are searched as Linux is.
 */
export function blenderCandidates(machine: BlenderEnvironment): Promise<string[]> {
  if (machine.platform === 'win32') return onWindows(machine)
  return machine.platform === 'darwin' ? onMac(machine) : onLinux(machine)
}
