/** Brings a player's own elevation files into the launcher, and reads what they are. */
import { randomUUID } from 'node:crypto'
import { constants } from 'node:fs'
import { copyFile, link, mkdir, readdir, rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { ImportedTerrainFile } from '../../../bridge/types/terrain'
import { isFileNameComponent } from '../../files/file-name-component'
import { haveSameContent } from '../../files/same-content'
import type { DesktopShell } from '../../shell/desktop-shell'
import type { FileToScan } from './scan-files'

export async function importTerrainSources(
  courseId: unknown,
  options: {
    shell: Pick<DesktopShell, 'chooseFiles'>
    userDataFolder: string
    scan: (files: FileToScan[]) => Promise<ImportedTerrainFile[]>
  },
): Promise<{ canceled: boolean; files: ImportedTerrainFile[] }> {
  if (typeof courseId !== 'string' || !isFileNameComponent(courseId)) {
    throw new Error('courseId is required to import terrain files')
  }
  const chosen = await options.shell.chooseFiles({
    title: 'Import terrain source files',
    several: true,
    filter: { name: 'LiDAR / Raster', extensions: ['laz', 'las', 'tif', 'tiff', 'geotiff'] },
  })
  if (chosen.length === 0) return { canceled: true, files: [] }

  const folder = join(options.userDataFolder, 'terrain-cache', courseId)
  const copies = chosen.map(source => {
    const [fileId, fileName] = [randomUUID(), basename(source)]
    return { source, fileId, fileName, filePath: join(folder, `${fileId}-${fileName}`) }
  })
  try {
    await mkdir(folder, { recursive: true })
    const earlier = (await readdir(folder)).map(name => join(folder, name))
    // One at a time: a survey may have a thousand files, and to compare two takes memory.
    for (const { source, fileName, filePath } of copies) {
      const namesakes = earlier.filter(path => path.endsWith(`-${fileName}`))
      await copyOnce(source, filePath, namesakes)
    }
    const files = await options.scan(copies.map(({ source: _, ...file }) => file))
    return { canceled: false, files }
  } catch (error) {
    await Promise.all(copies.map(({ filePath }) => rm(filePath, { force: true }).catch(() => {})))
    throw error
  }
}

/**
 * Surveys have gigabytes. One that was imported before only gets another name, so that either import can
 * still be deleted by itself.
 */
async function copyOnce(source: string, target: string, namesakes: readonly string[]) {
  for (const earlier of namesakes) {
    if (!(await haveSameContent(source, earlier))) continue
    const isLinked = await link(earlier, target).then(
      () => true,
      () => false,
    )
    if (isLinked) return
  }
  await copyFile(source, target, constants.COPYFILE_FICLONE)
}
