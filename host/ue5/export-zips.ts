import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { exportPluginOf } from '../../bridge/course-plugin-tag'
import type { ExportZipEntry } from '../../bridge/types/ue5'

/** The cooked exports in a folder, newest first; only one course's when its id is given. */
export async function listExportZips(folder: string, courseId?: string): Promise<ExportZipEntry[]> {
  const names = await readdir(folder).catch(() => [])
  const zips = await Promise.all(
    names
      .filter(name => /\.zip$/i.test(name) && (!courseId || exportPluginOf(name, courseId)))
      .map(async fileName => {
        const path = join(folder, fileName)
        const found = await stat(path).catch(() => undefined)
        return found?.isFile()
          ? [{ path, fileName, sizeBytes: found.size, modifiedMs: found.mtimeMs }]
          : []
      }),
  )
  return zips.flat().sort((a, b) => b.modifiedMs - a.modifiedMs)
}
