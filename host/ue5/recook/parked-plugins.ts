/**
 * A rebuild needs the name of a plugin that the player already has. Theirs is parked meanwhile.
 * The launcher may be ended or killed at any moment, so what lies parked is put back later, and
 * nothing of the player's is ever deleted on the way.
 */
import { mkdir, readdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { errorMessage } from '../../error-message'
import { errorCode } from '../../files/error-code'
import { exists } from '../../files/exists'
import { movePatiently } from '../../files/move-patiently'
import { isPluginName } from '../course-plugin-name'
import { pluginsFolder } from '../course-plugins'

const parkingOf = (project: string) => join(project, 'Saved', 'RecookTemp')
const asideOf = (project: string) => join(project, 'Saved', 'RecookAside')
const timeStamp = () => new Date().toISOString().replace(/[:.]/g, '-')
const parkedName = /^(\w+)-\d{4}-\d\d-\d\dT[\d-]+Z$/
const unfinishedName = /^(\w+)\.unfinished$/

/** Keeps the player's plugin out of the way during the work; it returns whatever happened. */
export async function withPluginParked<T>(
  project: string,
  plugin: string,
  work: () => Promise<T>,
): Promise<T> {
  const parked = join(parkingOf(project), `${plugin}-${timeStamp()}`)
  await mkdir(parkingOf(project), { recursive: true })
  await movePatiently(join(pluginsFolder(project), plugin), parked)
  try {
    return await work()
  } finally {
    const standIn = await putBack(project, plugin, parked)
    if (standIn) await rm(standIn, { recursive: true, force: true }).catch(() => {})
  }
}

/** Answers where the folder now lies that stood in the plugin's place, if any did. */
async function putBack(
  project: string,
  plugin: string,
  parked: string,
): Promise<string | undefined> {
  // Another launcher, started since, may have done it: then the plugin there is the player's.
  if (!(await exists(parked))) return undefined
  try {
    const standIn = await moveAside(project, plugin)
    await movePatiently(parked, join(pluginsFolder(project), plugin))
    return standIn
  } catch (error) {
    throw new Error(
      `your plugin ${plugin} couldn't be put back yet and lies in ${parked} — close the Unreal Editor and look for courses to upgrade again (${errorMessage(error)})`,
      { cause: error },
    )
  }
}

async function moveAside(project: string, plugin: string): Promise<string | undefined> {
  const aside = join(asideOf(project), `${plugin}-${timeStamp()}`)
  await mkdir(asideOf(project), { recursive: true })
  try {
    await movePatiently(join(pluginsFolder(project), plugin), aside)
    return aside
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return undefined
    throw error
  }
}

/** Notes which plugin is being made, so that a half-made one is known after a sudden end. */
export async function withPluginUnfinished<T>(
  project: string,
  plugin: string,
  work: () => Promise<T>,
): Promise<T> {
  const note = join(parkingOf(project), `${plugin}.unfinished`)
  await mkdir(parkingOf(project), { recursive: true })
  await writeFile(note, '')
  try {
    return await work()
  } finally {
    await rm(note, { force: true }).catch(() => {})
  }
}

/** Clears up after a run that ended with its launcher. Only while no run is going. */
export async function restoreParkedPlugins(project: string): Promise<void> {
  const names = await readdir(parkingOf(project)).catch(() => [])
  for (const name of names.sort()) {
    const unfinished = unfinishedName.exec(name)?.[1]
    const parked = parkedName.exec(name)?.[1]
    if (unfinished && isPluginName(unfinished)) {
      const aside = await moveAside(project, unfinished)
      if (aside) console.warn(`[recook] half-made plugin ${unfinished} moved to ${aside}`)
      await rm(join(parkingOf(project), name), { force: true })
    }
    if (parked) {
      const aside = await putBack(project, parked, join(parkingOf(project), name))
      const note = aside ? `; what stood in its place lies in ${aside}` : ''
      console.warn(`[recook] plugin ${parked} put back after an interrupted run${note}`)
    }
  }
}
