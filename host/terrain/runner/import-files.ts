/** Brings a player's own elevation files into the launcher, and reads what they are. */
import { randomUUID } from 'node:crypto'
import { constants } from 'node:fs'
import { copyFile, link, mkdir, readdir, rm, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { ImportedTerrainFile } from '../../../bridge/types/terrain'
import { isFileNameComponent } from '../../files/file-name-component'
import { movePatiently } from '../../files/move-patiently'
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

  const cache = join(options.userDataFolder, 'terrain-cache')
  const folder = join(cache, courseId)
  const copies = chosen.map(source => {
    const [fileId, fileName] = [randomUUID(), basename(source)]
    return {
      source,
      // Swept at the next start, should this one end before the copy does.
      unfinished: join(cache, `${fileId}.${process.pid}.tmp`),
      file: { fileId, fileName, filePath: join(folder, `${fileId}-${fileName}`) },
    }
  })
  try {
    await mkdir(folder, { recursive: true })
    const earlier = (await readdir(folder)).map(name => join(folder, name))
    // One at a time: a survey may have a thousand files, and to compare two takes memory.
    const toScan: FileToScan[] = []
    for (const { source, unfinished, file } of copies) {
      const namesakes = earlier.filter(path => path.endsWith(`-${file.fileName}`))
      const { size, mtimeMs } = await stat(source)
      if (!(await linkToSame(source, file.filePath, namesakes))) {
        await copyFile(source, unfinished, constants.COPYFILE_FICLONE)
        await movePatiently(unfinished, file.filePath)
      }
      toScan.push({ ...file, edition: `${size}-${Math.round(mtimeMs)}` })
    }
    return { canceled: false, files: await options.scan(toScan) }
  } catch (error) {
    const made = copies.flatMap(({ unfinished, file }) => [unfinished, file.filePath])
    await Promise.all(made.map(path => rm(path, { force: true }).catch(() => {})))
    throw error
  }
}

/**
 * Surveys have gigabytes. One that was imported before only gets another name, so that either import can
 * still be deleted by itself.
 */
async function linkToSame(source: string, target: string, namesakes: readonly string[]) {
  for (const earlier of namesakes) {
    if (!(await haveSameContent(source, earlier))) continue
    const isLinked = await link(earlier, target).then(
      () => true,
      () => false,
    )
    if (isLinked) return true
  }
  return false
}
