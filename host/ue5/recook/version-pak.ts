import { basename, join } from 'node:path'
import { readCourseDefinition } from '../../course-package/course-definition'
import { extractZipEntry, readZipDirectory } from '../../zip/read-zip'
import { isPluginName } from '../course-plugin-name'

/** Takes the cooked pak out of a published package, and finds whose plugin it is. */
export async function extractVersionPak(
  zipPath: string,
  folder: string,
): Promise<{ pakPath: string; pluginName: string }> {
  const entries = await readZipDirectory(zipPath)
  const pak =
    entries.find(({ name }) => /-windows\.pak$/i.test(name)) ??
    entries.find(({ name }) => /\.pak$/i.test(name))
  if (!pak) throw new Error('version zip contains no .pak')
  const fileName = basename(pak.name.replaceAll('\\', '/'))
  const given = (await readCourseDefinition(zipPath).catch(() => null))?.pluginName
  const pluginName =
    given ?? fileName.replace(/Plotwright-[a-z]+\.pak$/i, '').replace(/\.pak$/i, '')
  if (!pluginName) throw new Error(`could not derive plugin name from ${fileName}`)
  // It names folders that get deleted, and goes to the editor's scripts.
  if (!isPluginName(pluginName)) {
    throw new Error(`the package names a plugin that can't be one: "${pluginName}"`)
  }
  // White space in its name would give the editor's script further arguments.
  const pakPath = join(folder, fileName.replace(/[^\w.-]/g, '_'))
  await extractZipEntry(zipPath, pak, pakPath)
  return { pakPath, pluginName }
}
