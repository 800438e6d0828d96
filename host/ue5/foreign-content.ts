/**
 * Courses of other people come into editor projects of this machine. The editor runs Python files
 * and libraries that it finds in a plugin, so nothing but content may come along.
 */
import { readdir, rm } from 'node:fs/promises'
import { join, sep } from 'node:path'

/** What the editor saves maps and assets as, and data that lies beside them. */
const isContent = (name: string) =>
  /^[^:]+\.(uasset|umap|uexp|ubulk|uptnl|json|csv|png|jpe?g|exr)$/i.test(name)

/** Of a file in a plugin's folder, by its path there. */
export const isPluginContent = (path: string) =>
  path.split(sep)[0]?.toLowerCase() === 'content' && isContent(path)

/** A plugin that holds content and no code. */
export const contentDescriptor = (plugin: string) =>
  `${JSON.stringify(
    {
      FileVersion: 3,
      Version: 1,
      VersionName: '1.0',
      FriendlyName: plugin,
      CanContainContent: true,
      EnabledByDefault: true,
      Installed: false,
    },
    null,
    '\t',
  )}\n`

/** Leaves only content in a folder, and in those below it. */
export async function removeAllButContent(folder: string): Promise<void> {
  for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) await removeAllButContent(path)
    else if (!entry.isFile() || !isContent(entry.name)) await rm(path, { force: true })
  }
}
