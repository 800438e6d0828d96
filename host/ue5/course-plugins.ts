/** The versions of a course in the editor project on this machine. */
import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { CoursePluginVersion, RemovedCourseFiles } from '../../bridge/types/ue5'
import { exists } from '../files/exists'
import { isCoursePlugin, versionNumberOf } from './course-plugin-name'
import { listExportZips } from './export-zips'

export const pluginsFolder = (projectFolder: string) => join(projectFolder, 'Plugins')

/** The folder of a plugin that is there; an argument of another form names none. */
export async function findPlugin(
  projectFolder: string,
  plugin: unknown,
): Promise<string | undefined> {
  if (!projectFolder || typeof plugin !== 'string' || !/^\w+$/.test(plugin)) return undefined
  const folder = join(pluginsFolder(projectFolder), plugin)
  return (await exists(folder)) ? folder : undefined
}

async function coursePluginsIn(projectFolder: string, courseId: string): Promise<string[]> {
  const folder = pluginsFolder(projectFolder)
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  return entries
    .filter(entry => entry.isDirectory() && isCoursePlugin(entry.name, courseId))
    .map(({ name }) => name)
}

export async function listPluginVersions(
  projectFolder: string,
  courseId: string,
): Promise<CoursePluginVersion[]> {
  const plugins = await coursePluginsIn(projectFolder, courseId)
  const versions = await Promise.all(
    plugins.map(async plugin => {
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
  for (const plugin of removedPlugins) {
    await rm(join(pluginsFolder(projectFolder), plugin), { recursive: true, force: true })
  }
  let removedZips = 0
  for (const { path, fileName } of await listExportZips(exportsFolder)) {
    const name = fileName.replace(/\.zip$/i, '')
    if (!removedPlugins.some(plugin => name === plugin || name.startsWith(`${plugin}_`))) continue
    await rm(path, { force: true })
    removedZips++
  }
  return { removedPlugins, removedZips }
}
