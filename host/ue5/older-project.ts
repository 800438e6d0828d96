/** Courses that lie in an older copy of the editor project on the same machine. */
import { cp, mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { OldCourse } from '../../bridge/types/ue5'
import { exists } from '../files/exists'
import { movePatiently } from '../files/move-patiently'
import { subfoldersOf } from '../files/subfolders'
import { courseMapPath, pluginBaseName } from './course-plugin-name'
import { pluginsFolder } from './course-plugins'

const contentOf = (project: string, plugin: string) =>
  join(pluginsFolder(project), plugin, 'Content')

export async function scanOlderProject(project: string): Promise<OldCourse[]> {
  const plugins = await subfoldersOf(pluginsFolder(project))
  const found = await Promise.all(plugins.map(plugin => findCourse(project, plugin)))
  return found.filter(course => course !== undefined)
}

async function findCourse(project: string, plugin: string): Promise<OldCourse | undefined> {
  const own: string[] = await readdir(contentOf(project, plugin)).catch(() => [])
  if (!own.some(file => /^DA_.*\.uasset$/i.test(file))) return undefined
  const name = pluginBaseName(plugin)
  const plain = await readdir(join(project, 'Content', 'Courses', name)).catch(() => [])
  const map = plain.find(file => /\.umap$/i.test(file))
  if (map) {
    const mapPackagePath = `/Game/Courses/${name}/${map.slice(0, -'.umap'.length)}`
    return { plugin, name, mapPackagePath, migrated: false }
  }
  if (!own.includes(`L_${name}.umap`)) return undefined
  return { plugin, name, mapPackagePath: courseMapPath(plugin), migrated: true }
}

/**
 * Copies the plugin, the map's folder and what the editor keeps beside the map. The folders are
 * named by the course alone, so what stands in their place may be another course of that name:
 * it is moved aside, not deleted.
 */
export async function copyOlderCourse(
  targetProject: string,
  olderProject: string,
  { plugin, name }: OldCourse,
): Promise<void> {
  const descriptor = await enabledDescriptor(olderProject, plugin)
  const folders = [
    join('Plugins', plugin),
    join('Content', 'Courses', name),
    join('Content', '__ExternalActors__', 'Courses', name),
    join('Content', '__ExternalObjects__', 'Courses', name),
  ]
  const stamp = new Date().toISOString().replace(/[:.]/g, '-')
  const aside = join(targetProject, 'Saved', 'ReplacedCourses', `${name}-${stamp}`)
  /** So that a failed try leaves the project as it was. */
  const undo: (() => Promise<unknown>)[] = []
  try {
    for (const folder of folders) {
      const source = join(olderProject, folder)
      if (!(await exists(source))) continue
      const target = join(targetProject, folder)
      if (await exists(target)) {
        const replaced = join(aside, folder)
        await mkdir(dirname(replaced), { recursive: true })
        await movePatiently(target, replaced)
        undo.unshift(() => movePatiently(replaced, target))
        console.warn(`[ue5] ${target} gave way to an older project's, and lies in ${aside}`)
      }
      await mkdir(dirname(target), { recursive: true })
      undo.unshift(() => rm(target, { recursive: true, force: true }))
      // A linked folder is copied itself: the editor will change what is in it.
      await cp(source, target, { recursive: true, dereference: true })
    }
    await writeFile(descriptorOf(targetProject, plugin), descriptor)
  } catch (error) {
    for (const step of undo) await step()
    throw error
  }
}

const descriptorOf = (project: string, plugin: string) =>
  join(pluginsFolder(project), plugin, `${plugin}.uplugin`)

/** With it, a project loads the plugin as one of its own. */
async function enabledDescriptor(project: string, plugin: string): Promise<string> {
  const path = descriptorOf(project, plugin)
  const descriptor = await readFile(path, 'utf8')
    .then(text => JSON.parse(text.replace(/^\ufeff/, '')) as unknown)
    .catch(() => undefined)
  if (typeof descriptor !== 'object' || descriptor === null) {
    throw new Error(`course plugin descriptor not found: ${path}`)
  }
  const enabled = { ...descriptor, EnabledByDefault: true, Installed: false }
  return `${JSON.stringify(enabled, null, '\t')}\n`
}
