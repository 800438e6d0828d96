/**
 * A rebuild needs the name of a plugin that the player already has. Theirs is parked meanwhile.
 * The launcher may be ended or killed at any moment, so what lies parked is put back later, what was
 * half made goes, and nothing of the player's is ever deleted on the way.
 */
import { mkdir, readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { errorMessage } from '../../error-message'
import { errorCode } from '../../files/error-code'
import { exists } from '../../files/exists'
import { movePatiently } from '../../files/move-patiently'
import type { HostContext } from '../../host-context'
import { pluginsFolder } from '../course-plugins'
import { forgetUnfinished, parkedPluginsFolder } from '../unfinished-plugins'
import { noteWork } from '../work-in-projects'

const asideOf = (project: string) => join(project, 'Saved', 'RecookAside')
const timeStamp = () => new Date().toISOString().replace(/[:.]/g, '-')

/** Keeps the player's plugin out of the way during the work; it returns whatever happened. */
export async function withPluginParked<T>(
  host: Pick<HostContext, 'userDataFolder'>,
  project: string,
  plugin: string,
  work: () => Promise<T>,
): Promise<T> {
  const since = Date.now()
  const name = `${plugin}-${timeStamp()}`
  const parked = join(parkedPluginsFolder(project), name)
  const forget = await noteWork(host, project, 'parked', name)
  await mkdir(parkedPluginsFolder(project), { recursive: true })
  await movePatiently(join(pluginsFolder(project), plugin), parked)
  try {
    return await work()
  } finally {
    const standIn = await putBack(project, plugin, parked)
    await forget()
    await dropStandIn(project, standIn, since)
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

/** After a launcher that ended in the middle of its work. Only while no rebuild is going. */
export async function restoreParkedPlugin(
  project: string,
  name: string,
  since: number,
): Promise<void> {
  const parked = join(parkedPluginsFolder(project), name)
  const plugin = /^\w+/.exec(name)?.[0]
  if (!plugin || !(await exists(parked))) return
  const standIn = await putBack(project, plugin, parked)
  console.warn(`[recook] plugin ${plugin} put back after an interrupted run`)
  await dropStandIn(project, standIn, since)
}

/** Whoever had the project open meanwhile may have taken it for their own, and worked on it. */
async function dropStandIn(project: string, standIn: string | undefined, since: number) {
  if (!standIn) return
  if (await wasOpenedSince(project, since)) {
    console.warn(`[recook] what stood in the plugin's place lies in ${standIn}`)
  } else await rm(standIn, { recursive: true, force: true }).catch(() => {})
}

export async function removeHalfMade(
  project: string,
  plugin: string,
  since: number,
): Promise<void> {
  // Whoever had the project open may have worked on it, and can delete it as any other version.
  if (await wasOpenedSince(project, since)) {
    console.warn(`[recook] ${plugin} may be half made, and was left as it is`)
  } else await rm(join(pluginsFolder(project), plugin), { recursive: true, force: true })
  await forgetUnfinished(project, plugin)
}

/** An editor with a window writes a log of the project's name; those of the launcher have their own. */
async function wasOpenedSince(project: string, since: number): Promise<boolean> {
  const folder = join(project, 'Saved', 'Logs')
  for (const name of await readdir(folder).catch(() => [])) {
    if (!/^Plotwright([_-].*)?\.log$/i.test(name)) continue
    const log = await stat(join(folder, name)).catch(() => undefined)
    if (log && log.mtimeMs >= since) return true
  }
  return false
}
