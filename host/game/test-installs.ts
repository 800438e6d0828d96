/** Cooked courses tried out in the game before they are published. */
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type {
  TestInstall,
  TestInstallList,
  TestInstallResult,
  UninstallTestCourseResult,
} from '../../bridge/types/game'
import {
  courseDefinitionName,
  findCourseDefinition,
  otherCourseText,
} from '../course-package/course-definition'
import { decodeTextFile } from '../course-package/decode-text-file'
import {
  finishOrUndoInstalls,
  makePlaceAside,
  readInstalledCourseId,
  removeCourse,
  removeOtherInstallsOfCourse,
} from '../course-package/installed-courses'
import {
  fileNameOf,
  isPackageFile,
  otherPlatformMarkers,
} from '../course-package/platform-packages'
import { pluginFolderName } from '../course-package/plugin-name'
import { errorMessage } from '../error-message'
import { errorCode } from '../files/error-code'
import { exists } from '../files/exists'
import { isFileNameComponent } from '../files/file-name-component'
import { movePatiently } from '../files/move-patiently'
import { gamePlatformName } from '../sync/content-source'
import { createTaskSlots } from '../task-slots'
import { extractZipEntry, readZipDirectory, readZipEntry } from '../zip/read-zip'
import type { ZipEntry } from '../zip/zip-records'
import type { GameSavedDir } from './saved-folder'

/** Marks a folder as a test install; the game's own downloads have none. */
const markName = 'version.json'

const coursesFolder = (savedDir: string) => join(savedDir, 'DownloadedCourses')
const refuse = (error: string) => ({ ok: false as const, error })

/** Two changes at once would clear away each other's files. */
const oneAtATime = createTaskSlots(1)

export async function installExportToGame(
  saved: GameSavedDir,
  zipPath: string,
  expectedCourseId?: string,
): Promise<TestInstallResult> {
  return saved.ok ? oneAtATime(() => installExport(saved, zipPath, expectedCourseId)) : saved
}

/** Puts an installation right that ended with its launcher. */
export async function settleTestInstalls(saved: GameSavedDir): Promise<void> {
  if (saved.ok) await oneAtATime(() => finishOrUndoInstalls(coursesFolder(saved.savedDir)))
}

async function installExport(
  saved: GameSavedDir & { ok: true },
  zipPath: string,
  expectedCourseId: string | undefined,
): Promise<TestInstallResult> {
  const found = await readExport(zipPath)
  if (!found.ok) return found
  const { definitionText, courseName, courseId, folderName, packageFiles } = found
  // It replaces what there is of its course.
  const mistaken = otherCourseText(courseId, expectedCourseId)
  if (mistaken) return refuse(mistaken)

  const courses = coursesFolder(saved.savedDir)
  const installDir = join(courses, folderName)
  await finishOrUndoInstalls(courses)
  // An export may come from anybody, and call itself anything.
  const held = await readInstalledCourseId(installDir)
  const isAnother = (await exists(installDir)) && held?.toLowerCase() !== courseId.toLowerCase()
  if (isAnother && !(await readMark(installDir))) {
    return refuse(`The game keeps another course in the folder "${folderName}".`)
  }
  try {
    // Copied first: a damaged zip or a full disk costs no working course.
    const place = await makePlaceAside(courses)
    const prepared = join(place, 'new')
    const content = join(prepared, 'Content')
    await mkdir(content, { recursive: true })
    for (const entry of packageFiles) {
      await extractZipEntry(zipPath, entry, join(content, fileNameOf(entry)))
    }
    await writeFile(join(content, courseDefinitionName), definitionText)
    const mark = {
      isTestInstall: true,
      installedAt: new Date().toISOString(),
      sourceZip: basename(zipPath),
    }
    await writeFile(join(prepared, markName), JSON.stringify(mark, null, 2))

    const replaced = join(place, 'replaced')
    await mkdir(replaced)
    await movePatiently(installDir, join(replaced, folderName)).catch(error => {
      if (errorCode(error) !== 'ENOENT') throw error
    })
    if (courseId) await removeOtherInstallsOfCourse(courses, courseId, folderName, replaced)
    await movePatiently(prepared, installDir)
  } finally {
    await finishOrUndoInstalls(courses)
  }
  return { ok: true, installDir, courseName, target: saved.target }
}

/** Everything that can be wrong with an export is found here, before anything is removed. */
async function readExport(zipPath: string) {
  let entries: ZipEntry[]
  let definitionText: string
  try {
    entries = (await readZipDirectory(zipPath)).filter(entry => !/[/\\]$/.test(entry.name))
    const definition = findCourseDefinition(entries)
    if (!definition) return refuse('Export zip has no course_definition.json.')
    definitionText = decodeTextFile(await readZipEntry(zipPath, definition))
  } catch (error) {
    return refuse(errorMessage(error) || 'Could not read export zip')
  }
  let course: Record<string, unknown> | undefined
  let pluginBeside: unknown
  try {
    const file = JSON.parse(definitionText)
    course = file?.courseDefinition
    pluginBeside = file?.pluginName
  } catch {
    return refuse('course_definition.json is invalid JSON.')
  }
  if (!course) return refuse('course_definition.json is missing the courseDefinition object.')
  const text = (value: unknown) => (typeof value === 'string' ? value : '')
  const courseName = text(course.courseName) || 'Course'
  const courseId = text(course.courseId)
  const folderName = pluginFolderName(
    text(course.pluginName) || text(pluginBeside),
    courseName,
    courseId,
  )
  if (!isFileNameComponent(folderName)) {
    return refuse(`The export's plugin name "${folderName}" is not a folder name.`)
  }

  const otherPlatforms = otherPlatformMarkers()
  const packageFiles = entries.filter(entry => {
    const name = fileNameOf(entry).toLowerCase()
    return (
      isFileNameComponent(name) &&
      isPackageFile(name) &&
      !otherPlatforms.some(marker => name.includes(marker))
    )
  })
  if (!packageFiles.some(entry => entry.name.toLowerCase().endsWith('.pak'))) {
    return refuse(`No ${gamePlatformName()} .pak found in the export zip.`)
  }
  return { ok: true as const, definitionText, courseName, courseId, folderName, packageFiles }
}

export async function listTestInstalls(saved: GameSavedDir): Promise<TestInstallList> {
  if (!saved.ok) return { ok: true, installs: [] }
  const courses = coursesFolder(saved.savedDir)
  const installs: TestInstall[] = []
  for (const dirName of await readdir(courses).catch(() => [])) {
    const installDir = join(courses, dirName)
    const mark = await readMark(installDir)
    const courseId = mark && (await readInstalledCourseId(installDir))
    if (typeof courseId === 'string') installs.push({ courseId, dirName, installDir, ...mark! })
  }
  return { ok: true, target: saved.target, installs }
}

async function readMark(installDir: string) {
  try {
    const mark = JSON.parse(await readFile(join(installDir, markName), 'utf8'))
    if (mark.isTestInstall !== true) return undefined
    const { sourceZip, installedAt } = mark
    return {
      sourceZip: typeof sourceZip === 'string' ? sourceZip : '',
      installedAt: typeof installedAt === 'string' ? installedAt : '',
    }
  } catch {
    return undefined
  }
}

export async function uninstallTestCourse(
  saved: GameSavedDir,
  courseId: string,
): Promise<UninstallTestCourseResult> {
  return saved.ok ? oneAtATime(() => uninstallCourse(saved, courseId)) : { ok: true, removed: 0 }
}

async function uninstallCourse(
  saved: GameSavedDir & { ok: true },
  courseId: string,
): Promise<UninstallTestCourseResult> {
  const { installs } = await listTestInstalls(saved)
  let removed = 0
  for (const install of installs) {
    if (install.courseId.toLowerCase() !== String(courseId).toLowerCase()) continue
    try {
      await removeCourse(install.installDir)
    } catch (error) {
      return { ok: false, removed, error: errorMessage(error) }
    }
    removed++
  }
  return { ok: true, removed }
}
