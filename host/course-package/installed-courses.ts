import { readdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { courseDefinitionName } from './course-definition'

export async function readInstalledCourseId(folder: string): Promise<string | null> {
  try {
    const text = await readFile(join(folder, 'Content', courseDefinitionName), 'utf8')
    const courseId = JSON.parse(text).courseDefinition.courseId
    return typeof courseId === 'string' ? courseId : null
  } catch {
    return null
  }
}

export async function removeOtherInstallsOfCourse(
  parentFolder: string,
  courseId: string,
  nameToKeep: string,
) {
  for (const name of await readdir(parentFolder).catch(() => [])) {
    if (name === nameToKeep) continue
    const folder = join(parentFolder, name)
    const installed = await readInstalledCourseId(folder)
    if (installed?.toLowerCase() === courseId.toLowerCase()) {
      await rm(folder, { recursive: true, force: true })
    }
  }
}
