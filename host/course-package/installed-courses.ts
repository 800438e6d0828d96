import { mkdir, mkdtemp, readdir, readFile, rename, rm, rmdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { courseDefinitionName } from './course-definition'

/**
 * Lies in the courses' own folder, since players move that one to another disk, and holds
 * courses one level too deep to be taken for installed.
 */
const asideName = '.installing'

export async function makePlaceAside(parentFolder: string): Promise<string> {
  const aside = join(parentFolder, asideName)
  await mkdir(aside, { recursive: true })
  return mkdtemp(join(aside, 'course-'))
}

/** Deletes all that lies aside, also what an ended process has left there. */
export async function clearAside(parentFolder: string) {
  await rm(join(parentFolder, asideName), { recursive: true, force: true }).catch(() => {})
}

/**
 * Removes a course whole or leaves it whole. Deleting it in its place would stop halfway at a
 * file that the running game holds open.
 */
export async function removeCourse(folder: string) {
  const place = await makePlaceAside(dirname(folder))
  try {
    await rename(folder, join(place, 'old'))
  } finally {
    await rm(place, { recursive: true, force: true }).catch(() => {})
    // Fails while other courses lie there.
    await rmdir(dirname(place)).catch(() => {})
  }
}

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
    if (installed?.toLowerCase() === courseId.toLowerCase()) await removeCourse(folder)
  }
}
