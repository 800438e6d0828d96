/** The archived source of a published version, put back into an editor project. */
import { randomUUID } from 'node:crypto'
import { mkdir, rm, rmdir, writeFile } from 'node:fs/promises'
import { join, relative } from 'node:path'
import type { ApiAuth } from '../../bridge/types/sync'
import { movePatiently } from '../files/move-patiently'
import { resolveInside } from '../files/resolve-inside'
import { coursesClient } from '../network/courses-client'
import { downloadStoredFile } from '../network/stored-files'
import { extractZipEntry, readZipDirectory } from '../zip/read-zip'
import { isPluginName, requireNoOtherCourse } from './course-plugin-name'
import { pluginHasFiles, pluginsFolder } from './course-plugins'
import { contentDescriptor, isPluginContent } from './foreign-content'
import { clearInterruptedWork, noteWork, type UserDataHost } from './work-in-projects'

interface ArchivedSource {
  zipPath: string
  plugin: string
}

const sourceFolder = (project: string, name: string) =>
  join(project, 'Saved', 'PluginSources', name)

/** What a launcher that was killed has left; folders since `startedAt` may be in use. */
export const clearPluginSources = (host: UserDataHost, startedAt: number) =>
  clearInterruptedWork(host, startedAt, {
    source: (project, name) => rm(sourceFolder(project, name), { recursive: true, force: true }),
  })

/**
 * Downloads the archive into a folder of the project, since it can be larger than the memory,
 * and removes what is left there when the work ends.
 */
export async function withArchivedSource<T>(
  host: UserDataHost,
  auth: ApiAuth,
  source: {
    projectFolder: string
    courseId: string
    versionId: string
    /** Begins the failure of the download. */
    what?: string
    signal?: AbortSignal
  },
  work: (archive: ArchivedSource) => Promise<T>,
): Promise<T> {
  const { projectFolder, courseId, versionId, what = 'plugin-source download', signal } = source
  const name = randomUUID()
  const folder = sourceFolder(projectFolder, name)
  const forget = await noteWork(host, projectFolder, 'source', name)
  try {
    await mkdir(folder, { recursive: true })
    const courses = coursesClient(auth, 'source download url', signal)
    const { downloadUrl } = await courses.getVersionSourceUrl(courseId, versionId)
    if (!downloadUrl) throw new Error('source-download response had no downloadUrl')
    const zipPath = join(folder, 'source.zip')
    await downloadStoredFile(downloadUrl, zipPath, { what, signal })
    const plugin = await archivePluginName(zipPath)
    requireNoOtherCourse(plugin, courseId)
    return await work({ zipPath, plugin })
  } finally {
    await rm(folder, { recursive: true, force: true })
      .then(forget)
      .catch(() => {})
  }
}

/** The plugin is named by its descriptor at the archive's root. */
async function archivePluginName(zipPath: string): Promise<string> {
  const entries = await readZipDirectory(zipPath)
  const descriptor = entries.find(({ name }) => /^[^/]+\.uplugin$/i.test(name))
  const plugin = descriptor?.name.slice(0, -'.uplugin'.length)
  if (isPluginName(plugin)) return plugin
  throw new Error('plugin-source archive has no root .uplugin — cannot resolve plugin name')
}

/**
 * Unpacks an archive's content into Plugins/<plugin>. The folder appears there complete or not at all:
 * half a plugin would later be taken for the player's own.
 */
export async function extractPluginArchive(
  { zipPath, plugin }: ArchivedSource,
  projectFolder: string,
  refusal: string,
): Promise<void> {
  if (await pluginHasFiles(projectFolder, plugin)) throw new Error(refusal)
  const unpacked = `${zipPath}-unpacked`
  const files = (await readZipDirectory(zipPath)).filter(({ name }) => !name.endsWith('/'))
  const targets = files.map(entry => {
    const target = resolveInside(unpacked, entry.name)
    if (target) return { entry, target }
    throw new Error(`refusing to extract entry outside plugin dir: ${entry.name}`)
  })
  for (const { entry, target } of targets) {
    // By where it ends up: a name may lead out of the content again.
    if (isPluginContent(relative(unpacked, target))) await extractZipEntry(zipPath, entry, target)
  }
  await mkdir(unpacked, { recursive: true })
  await writeFile(join(unpacked, `${plugin}.uplugin`), contentDescriptor(plugin))
  const folder = join(pluginsFolder(projectFolder), plugin)
  await mkdir(pluginsFolder(projectFolder), { recursive: true })
  // Only an empty folder may give way.
  await rmdir(folder).catch(() => {})
  await movePatiently(unpacked, folder).catch(async error => {
    // The same source may have been asked for twice.
    throw (await pluginHasFiles(projectFolder, plugin)) ? new Error(refusal) : error
  })
}

/** As a plugin of the player's own, which must not be there yet. */
export const installPluginSource = (archive: ArchivedSource, projectFolder: string) =>
  extractPluginArchive(
    archive,
    projectFolder,
    `A local plugin "${archive.plugin}" already exists — refusing to overwrite. Use "download as a new version" to branch a copy instead.`,
  )
