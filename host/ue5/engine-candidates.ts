import { access, readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { requiredEngineFolder, requiredEngineGeneration } from '../../bridge/required-engine'
import { registryQuery } from '../processes/registry-query'
import { runProgram } from '../processes/run-program'

export interface EngineCandidate {
  folder: string
  source: 'override' | 'registry' | 'default'
}

/** The engine maker's launcher keeps a list of what it has installed. */
async function launcherListFolders(): Promise<string[]> {
  const data = process.env.ProgramData || process.env.ALLUSERSPROFILE || 'C:\\ProgramData'
  try {
    const path = join(data, 'Epic', 'UnrealEngineLauncher', 'LauncherInstalled.dat')
    const { InstallationList: installed } = JSON.parse(await readFile(path, 'utf8')) as {
      InstallationList: { InstallLocation?: unknown; AppName?: unknown }[]
    }
    return installed
      .filter(({ AppName }) => typeof AppName === 'string' && /^ue_/i.test(AppName))
      .map(({ InstallLocation }) => InstallLocation)
      .filter(folder => typeof folder === 'string')
  } catch {
    return []
  }
}

async function registryFolders(): Promise<string[]> {
  const found: string[] = []
  const ask = async (hive: string, view: string) => {
    const key = `${hive}\\SOFTWARE\\EpicGames\\Unreal Engine\\${requiredEngineGeneration}`
    const { output } = await runProgram(...registryQuery(key, '/v', 'InstalledDirectory', view))
    const folder = /InstalledDirectory\s+REG_SZ\s+(.*)/i.exec(output)
    if (folder?.[1]?.trim()) found.push(folder[1].trim())
  }
  await Promise.all(
    ['HKLM', 'HKCU'].flatMap(hive => ['/reg:64', '/reg:32'].map(view => ask(hive, view))),
  )
  return found
}

async function windowsDefaultFolders(): Promise<string[]> {
  const drives: string[] = []
  await Promise.all(
    [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map(async letter => {
      const drive = `${letter}:\\`
      await access(drive).then(
        () => drives.push(drive),
        () => {},
      )
    }),
  )
  const { ProgramW6432, ProgramFiles, 'ProgramFiles(x86)': ProgramFilesX86 } = process.env
  return [
    ...drives.flatMap(drive => [
      join(drive, 'Program Files', 'Epic Games', requiredEngineFolder),
      join(drive, 'Epic Games', requiredEngineFolder),
      join(drive, 'UnrealEngine', requiredEngineFolder),
      join(drive, requiredEngineFolder),
    ]),
    ...[ProgramW6432, ProgramFiles, ProgramFilesX86].flatMap(folder =>
      folder ? [join(folder, 'Epic Games', requiredEngineFolder)] : [],
    ),
    join(homedir(), 'UnrealEngine', requiredEngineFolder),
  ]
}

async function defaultFolders(): Promise<string[]> {
  const home = homedir()
  if (process.platform === 'win32') return [...new Set(await windowsDefaultFolders())]
  if (process.platform === 'darwin') {
    return [
      `/Users/Shared/Epic Games/${requiredEngineFolder}`,
      join(home, 'Epic Games', requiredEngineFolder),
      `/Applications/Epic Games/${requiredEngineFolder}`,
      join(home, 'UnrealEngine', requiredEngineFolder),
    ]
  }
  return [
    join(home, 'UnrealEngine', requiredEngineFolder),
    join(home, 'Epic Games', requiredEngineFolder),
    '/opt/UnrealEngine',
    `/opt/Epic Games/${requiredEngineFolder}`,
  ]
}

/**
 * Folders where an engine may be, most trusted first. Each is looked up when the ones before it were
 * in vain: a disk that is out of reach can take Windows half a minute.
 */
export async function* engineCandidates(
  override: string | undefined,
): AsyncGenerator<EngineCandidate> {
  if (override) yield { folder: override, source: 'override' }
  if (process.platform === 'win32') {
    const registered = await Promise.all([launcherListFolders(), registryFolders()])
    for (const folder of registered.flat()) yield { folder, source: 'registry' }
  }
  for (const folder of await defaultFolders()) yield { folder, source: 'default' }
}
