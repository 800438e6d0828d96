/**
 * Publishes a cooked course: its packages go straight to storage, one for each platform and
 * never whole in memory, then the server makes a new version of them.
 */
import { createReadStream } from 'node:fs'
import { mkdir, mkdtemp, rm, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { ApiAuth } from '../../../bridge/types/sync'
import type { PublishProgress, PublishResult } from '../../../bridge/types/ue5'
import { isUuidText } from '../../../course/sources/document/uuid-text'
import type { PresignedUpload } from '../../../server/types/courses'
import {
  type CourseDefinitionSummary,
  otherCourseText,
  readCourseDefinition,
} from '../../course-package/course-definition'
import { type PlatformPackage, splitPlatformPackages } from '../../course-package/platform-packages'
import { errorMessage } from '../../error-message'
import { errorCode } from '../../files/error-code'
import { coursesClient } from '../../network/courses-client'
import { TransportFailure } from '../../network/http-request'
import { uploadFileToPresignedUrl } from '../../network/stored-files'
import { packFolder } from '../../zip/pack-folder'
import { readZipDirectory } from '../../zip/read-zip'

export interface PublishOptions {
  zipPath: string
  /** Where the archive of the source is made. */
  workFolder: string
  onProgress?: (progress: PublishProgress) => void
  signal?: AbortSignal | undefined
  expectedCourseId?: string | undefined
  /** The plugin's folder, archived with the version so that it can be cooked again later. */
  sourcePluginDir?: string | undefined
  engineVersion?: string | undefined
  autoMigrated?: boolean | undefined
  migratedFromEngineVersion?: string | undefined
  migratedFromVersionId?: string | undefined
}

const noPackage = 'Upload produced no course package — the export may be missing its pak files.'
const longestLookMs = 15_000
const uploadProgressStep = 1024 * 1024

const openFile = (path: string): AsyncIterable<Uint8Array> =>
  createReadStream(path, { highWaterMark: 256 * 1024 })

const zipFile = ({ fileName, sizeBytes }: { fileName: string; sizeBytes: number }) => ({
  name: fileName,
  type: 'application/zip',
  size: sizeBytes,
})

type Report = (phase: PublishProgress['phase'], more?: Partial<PublishProgress>) => void
type Counts = Pick<PublishProgress, 'filesDone' | 'filesTotal' | 'bytesDone' | 'bytesTotal'>

interface Publishing {
  auth: ApiAuth
  courseId: string
  counts: Counts
  report: Report
  signal: AbortSignal | undefined
}

export async function publishCourseExport(
  auth: ApiAuth,
  options: PublishOptions,
): Promise<PublishResult> {
  const { zipPath, signal, onProgress, sourcePluginDir } = options
  const counts: Counts = { filesDone: 0, filesTotal: 0, bytesDone: 0, bytesTotal: 0 }
  const report: Report = (phase, more) => onProgress?.({ phase, ...counts, ...more })

  report('reading', { message: 'Reading course_definition.json' })
  const definition = await readCourseDefinition(zipPath).catch(error => {
    // A file that can't be opened says why itself; any other is no package.
    if (errorCode(error)) throw error
    return null
  })
  const { courseId, courseName } = checkDefinition(definition, options.expectedCourseId)

  report('splitting', { message: 'Splitting platform paks' })
  const packages = await findPackages(zipPath)
  counts.filesTotal = packages.length
  counts.bytesTotal = packages.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0)

  const publishing = { auth, courseId, counts, report, signal }
  const keys = new Map<string, string>()
  for (const part of packages) {
    const what = `Uploading ${part.platform}`
    requireRunning(signal)
    report('uploading', { message: what, currentFile: part.fileName })
    const { upload } = await coursesClient(auth, 'presign upload', signal)
      .presignUpload(zipFile(part), courseId)
      .catch(asCancelled(signal))
    await sendFile(publishing, upload, { ...part, stream: part.openStream() }, what)
    keys.set(part.platform, upload.objectKey)
  }
  const objectKey = keys.get('Windows') ?? keys.get('Linux') ?? keys.get('Mac')
  if (!objectKey) throw new Error(noPackage)

  const sourceObjectKey = sourcePluginDir
    ? await publishSource(publishing, sourcePluginDir, options.workFolder)
    : undefined
  const earlier = await versionIds(publishing)
  requireRunning(signal)
  report('completing', { message: 'Creating new version' })
  // Never stopped half-way: nobody would know whether the version exists.
  const completion = coursesClient(auth, 'complete upload').completeUpload({
    courseId,
    objectKey,
    windowsObjectKey: keys.get('Windows'),
    linuxObjectKey: keys.get('Linux'),
    macObjectKey: keys.get('Mac'),
    sourceObjectKey,
    engineVersion: definition?.engineVersion ?? options.engineVersion,
    autoMigrated: options.autoMigrated,
    migratedFromEngineVersion: options.migratedFromEngineVersion,
    migratedFromVersionId: options.migratedFromVersionId,
    title: courseName,
    courseLocation: definition?.courseLocation,
    courseElevation: definition?.elevationFeet ?? null,
    teeBoxes: definition?.teeBoxes,
    holes: definition?.holes,
  })
  const { course } = await completion.catch(async error => {
    // Published again, the same packages would be a second version. After a refusal, a new version
    // is somebody else's.
    const isLost = error instanceof TransportFailure
    if (!isLost || !earlier || !(await hasNewVersion(publishing, earlier))) throw error
    return { course: { id: courseId, title: courseName } }
  })
  report('done', { message: `Published ${course.title}` })
  return { ok: true, courseId: course.id, courseTitle: course.title, platforms: [...keys.keys()] }
}

/** Null when nobody can say. */
async function versionIds({ auth, courseId, signal }: Publishing): Promise<string[] | null> {
  const patience = AbortSignal.timeout(longestLookMs)
  const ends = signal ? AbortSignal.any([signal, patience]) : patience
  return coursesClient(auth, 'list versions', ends)
    .listVersions(courseId)
    .then(({ items }) => items.map(({ id }) => id))
    .catch(() => null)
}

/** The connection that lost the answer may take a while to come back. */
async function hasNewVersion(publishing: Publishing, earlier: string[]) {
  const { signal } = publishing
  for (const pause of [0, 2000, 5000, 10_000]) {
    await wait(pause, undefined, { signal }).catch(() => {})
    if (signal?.aborted) return false
    const ids = await versionIds(publishing)
    if (ids) return ids.some(id => !earlier.includes(id))
  }
  return false
}

function checkDefinition(definition: CourseDefinitionSummary | null, expected?: string) {
  const { courseId, courseName } = definition ?? {}
  if (!isUuidText(courseId)) {
    throw new Error(
      'Could not read a valid course ID from the package — was it exported from the Plotwright?',
    )
  }
  const mistaken = otherCourseText(courseId, expected)
  if (mistaken) throw new Error(mistaken)
  if (!courseName) throw new Error("The package's course_definition.json has no courseName.")
  return { courseId: courseId.toLowerCase(), courseName }
}

/** An export whose pak names no platform is Windows', as the first exports were. */
async function findPackages(zipPath: string): Promise<PlatformPackage[]> {
  const packages = await splitPlatformPackages(zipPath).catch(error => {
    console.warn(
      `[publish] platform split failed, falling back to the single-pak path: ${errorMessage(error)}`,
    )
    return []
  })
  if (packages.length > 0) return packages
  const entries = await readZipDirectory(zipPath)
  // Without any pak a version would go live that no game can open.
  if (!entries.some(({ name }) => /\.pak$/i.test(name))) throw new Error(noPackage)
  const sizeBytes = (await stat(zipPath)).size
  return [
    {
      platform: 'Windows',
      fileName: basename(zipPath),
      sizeBytes,
      openStream: () => openFile(zipPath),
    },
  ]
}

function requireRunning(signal: AbortSignal | undefined) {
  if (signal?.aborted) throw new Error('cancelled')
}

const asCancelled = (signal: AbortSignal | undefined) => (error: unknown) => {
  requireRunning(signal)
  throw error
}

async function sendFile(
  { counts, report, signal }: Publishing,
  upload: PresignedUpload,
  file: { stream: AsyncIterable<Uint8Array>; fileName: string; sizeBytes: number },
  message: string,
) {
  const { fileName: currentFile, sizeBytes } = file
  const before = counts.bytesDone
  let reported = 0
  await uploadFileToPresignedUrl(upload, file, {
    signal,
    onSent(sent) {
      if (sent - reported < uploadProgressStep && sent !== sizeBytes) return
      reported = sent
      report('uploading', { message, currentFile, bytesDone: before + sent })
    },
  })
  counts.filesDone++
  counts.bytesDone = before + sizeBytes
  report('uploading', { currentFile })
}

/** Leaves out what the editor makes again by itself. */
const remadeByEditor = new Set(['binaries', 'intermediate', 'saved', 'deriveddatacache', '.git'])

export function sourceArchiveSkip(path: string, isFolder: boolean): boolean {
  const name = path.slice(path.lastIndexOf('/') + 1).toLowerCase()
  return remadeByEditor.has(name) && (isFolder || !path.includes('/'))
}

/** Best effort: without its source the version still plays. Answers the source's key. */
async function publishSource(
  publishing: Publishing,
  pluginDir: string,
  workFolder: string,
): Promise<string | undefined> {
  const { auth, courseId, counts, report, signal } = publishing
  const before = { ...counts }
  let folder: string | undefined
  try {
    report('uploading', { message: 'Archiving plugin source…' })
    await mkdir(workFolder, { recursive: true })
    folder = await mkdtemp(join(workFolder, 'source-'))
    const fileName = `${basename(pluginDir)}-source.zip`
    const zipPath = join(folder, fileName)
    let percent = 0
    const files = await packFolder(pluginDir, zipPath, {
      signal,
      skip: sourceArchiveSkip,
      onProgress(done, total) {
        const now = Math.floor((100 * done) / total)
        if (now === percent) return
        percent = now
        report('uploading', { message: `Archiving plugin source… ${percent}%` })
      },
    })
    if (files === 0) {
      console.warn(`[publish] no plugin source to archive at ${pluginDir}`)
      return undefined
    }
    requireRunning(signal)
    const sizeBytes = (await stat(zipPath)).size
    counts.filesTotal++
    counts.bytesTotal += sizeBytes
    const archive = { fileName, sizeBytes, stream: openFile(zipPath) }
    const courses = coursesClient(auth, 'presign source upload', signal)
    const { upload } = await courses.presignSourceUpload(zipFile(archive), courseId)
    await sendFile(publishing, upload, archive, 'Uploading plugin source')
    return upload.objectKey
  } catch (error) {
    requireRunning(signal)
    Object.assign(counts, before)
    console.warn(
      `[publish] plugin-source archival failed (publishing paks anyway): ${errorMessage(error)}`,
    )
    return undefined
  } finally {
    if (folder) await rm(folder, { recursive: true, force: true }).catch(() => {})
  }
}
