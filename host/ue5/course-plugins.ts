/** The versions of a course in the editor project on this machine. */
import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { courseTag } from '../../bridge/course-plugin-tag'
import type { CoursePluginVersion, RemovedCourseFiles } from '../../bridge/types/ue5'
import { exists } from '../files/exists'
import { subfoldersOf } from '../files/subfolders'
import { isCoursePlugin, isPluginName, versionNumberOf, withVersion } from './course-plugin-name'
import { listExportZips } from './export-zips'
import { unfinishedPlugins } from './unfinished-plugins'

export const pluginsFolder = (projectFolder: string) => join(projectFolder, 'Plugins')

/** The player's own models in a plugin's course, as the editor exported them. */
export const assetExportOf = (projectFolder: string, plugin: string) =>
  join(projectFolder, 'Saved', 'CustomAssetExport', plugin)

/** With its exported models, which a later version of the same name would take for its own. */
export async function removePlugin(projectFolder: string, plugin: string): Promise<void> {
  await rm(assetExportOf(projectFolder, plugin), { recursive: true, force: true })
  await rm(join(pluginsFolder(projectFolder), plugin), { recursive: true, force: true })
}

/** The folder of a plugin that is there; an argument of another form names none. */
export async function findPlugin(
  projectFolder: string,
  plugin: unknown,
): Promise<string | undefined> {
  if (!projectFolder || !isPluginName(plugin)) return undefined
  const folder = join(pluginsFolder(projectFolder), plugin)
  return (await exists(folder)) ? folder : undefined
}

export async function pluginHasFiles(projectFolder: string, plugin: string): Promise<boolean> {
  const entries = await readdir(join(pluginsFolder(projectFolder), plugin)).catch(() => [])
  return entries.length > 0
}

export async function coursePluginsIn(projectFolder: string, courseId: string): Promise<string[]> {
  const plugins = await subfoldersOf(pluginsFolder(projectFolder))
  return plugins.filter(plugin => isCoursePlugin(plugin, courseId))
}

/** The course's plugin that is no later version, if it is there. */
export async function basePluginIn(
  projectFolder: string,
  courseId: string,
): Promise<string | undefined> {
  const plugins = await coursePluginsIn(projectFolder, courseId)
  return plugins.find(plugin => plugin.toLowerCase().endsWith(courseTag(courseId)))
}

/** A name that no folder has, after the course's latest version. */
export async function nextVersionName(
  projectFolder: string,
  courseId: string,
  plugin: string,
): Promise<string> {
  const versions = (await coursePluginsIn(projectFolder, courseId)).map(versionNumberOf)
  let number = Math.max(1, ...versions) + 1
  // A plugin from elsewhere may lack the course's tag: its versions are not among those.
  while (await exists(join(pluginsFolder(projectFolder), withVersion(plugin, number)))) number++
  return withVersion(plugin, number)
}

/** Those that can be worked with: not the ones that are still being made. */
export async function listPluginVersions(
  projectFolder: string,
  courseId: string,
): Promise<CoursePluginVersion[]> {
  const plugins = await coursePluginsIn(projectFolder, courseId)
  const unfinished = await unfinishedPlugins(projectFolder)
  const finished = plugins.filter(plugin => !unfinished.includes(plugin))
  const versions = await Promise.all(
    finished.map(async plugin => {
      const found = await stat(join(pluginsFolder(projectFolder), plugin)).catch(() => undefined)
      return {
        plugin,
        versionNumber: versionNumberOf(plugin),
        createdAt: (found?.mtime ?? new Date(0)).toISOString(),
      }
    }),
  )
  return versions.sort((a, b) => a.versionNumber - b.versionNumber)
}

/** Removes every version of the course, and the zips that were exported from them. */
export async function removeCourseFiles(
  projectFolder: string,
  exportsFolder: string,
  courseId: string,
): Promise<RemovedCourseFiles> {
  const removedPlugins = await coursePluginsIn(projectFolder, courseId)
  for (const plugin of removedPlugins) await removePlugin(projectFolder, plugin)
  let removedZips = 0
  for (const { path, fileName } of await listExportZips(exportsFolder)) {
    const name = fileName.replace(/\.zip$/i, '')
    if (!removedPlugins.some(plugin => name === plugin || name.startsWith(`${plugin}_`))) continue
    await rm(path, { force: true })
    removedZips++
  }
  return { removedPlugins, removedZips }
}
