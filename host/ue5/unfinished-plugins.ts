/** Notes in the project which of its plugins are being made, also for a launcher after this one. */
import { mkdir, readdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { HostContext } from '../host-context'
import { noteWork } from './work-in-projects'

export const parkedPluginsFolder = (project: string) => join(project, 'Saved', 'RecookTemp')
const unfinishedNote = (project: string, plugin: string) =>
  join(parkedPluginsFolder(project), `${plugin}.unfinished`)

/** Notes which plugin is being made, so that a half-made one is known as such. */
export async function withPluginUnfinished<T>(
  host: Pick<HostContext, 'userDataFolder'>,
  project: string,
  plugin: string,
  work: () => Promise<T>,
): Promise<T> {
  const forget = await noteWork(host, project, 'halfMade', plugin)
  await mkdir(parkedPluginsFolder(project), { recursive: true })
  await writeFile(unfinishedNote(project, plugin), '')
  try {
    return await work()
  } finally {
    await forgetUnfinished(project, plugin).catch(() => {})
    await forget()
  }
}

export const forgetUnfinished = (project: string, plugin: string) =>
  rm(unfinishedNote(project, plugin), { force: true })

export async function unfinishedPlugins(project: string): Promise<string[]> {
  const names = await readdir(parkedPluginsFolder(project)).catch(() => [])
  return names.flatMap(name => /^(\w+)\.unfinished$/.exec(name)?.[1] ?? [])
}
