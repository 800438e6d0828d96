import { mkdir, mkdtemp, readdir, readFile, rm, rmdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { exists } from '../files/exists'
import { movePatiently } from '../files/move-patiently'
import { courseDefinitionName } from './course-definition'
import { decodeTextFile } from './decode-text-file'

/**
 * Lies in the courses' own folder, since players move that one to another disk, and holds
 * courses one level too deep to be taken for installed.
 */
const asideName = '.installing'

/**
 * In each place aside, `new` is the course to be installed and `replaced` holds the ones that it
 * takes over from, under their names. The new one counts from the moment it has left its place.
 */
export async function makePlaceAside(parentFolder: string): Promise<string> {
  const aside = join(parentFolder, asideName)
  await mkdir(aside, { recursive: true })
  return mkdtemp(join(aside, 'course-'))
}

/** Ends every installation, also one of an ended process: its courses come back, or go for good. */
export async function finishOrUndoInstalls(parentFolder: string) {
  const aside = join(parentFolder, asideName)
  for (const name of await readdir(aside).catch(() => [])) {
    const place = join(aside, name)
    try {
      if (await exists(join(place, 'new'))) await putBack(join(place, 'replaced'), parentFolder)
      await rm(place, { recursive: true, force: true })
    } catch (error) {
      console.warn(`[courses] ${place} stays for now:`, error)
    }
  }
  // Fails while something lies there.
  await rmdir(aside).catch(() => {})
}

async function putBack(replaced: string, parentFolder: string) {
  for (const name of await readdir(replaced).catch(() => [])) {
    const course = join(parentFolder, name)
    // The game may have downloaded it again.
    if (!(await exists(course))) await movePatiently(join(replaced, name), course)
  }
}

/**
 * Removes a course whole or leaves it whole. Deleting it in its place would stop halfway at a
 * file that the running game holds open.
 */
export async function removeCourse(folder: string) {
  const place = await makePlaceAside(dirname(folder))
  try {
    await movePatiently(folder, join(place, 'old'))
  } finally {
    await rm(place, { recursive: true, force: true }).catch(() => {})
    // Fails while other courses lie there.
    await rmdir(dirname(place)).catch(() => {})
  }
}

export async function readInstalledCourseId(folder: string): Promise<string | null> {
  try {
    const file = await readFile(join(folder, 'Content', courseDefinitionName))
    const courseId = JSON.parse(decodeTextFile(file)).courseDefinition.courseId
    return typeof courseId === 'string' ? courseId : null
  } catch {
    return null
  }
}

/** Moves them into a folder aside. */
export async function removeOtherInstallsOfCourse(
  parentFolder: string,
  courseId: string,
  nameToKeep: string,
  replaced: string,
) {
  for (const name of await readdir(parentFolder).catch(() => [])) {
    if (name === nameToKeep) continue
    const folder = join(parentFolder, name)
    const installed = await readInstalledCourseId(folder)
    if (installed?.toLowerCase() === courseId.toLowerCase()) {
      await movePatiently(folder, join(replaced, name))
    }
  }
}
