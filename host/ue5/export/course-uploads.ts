/** What publishing a course asks of the maker's server. */
import type { ApiAuth } from '../../../bridge/types/sync'
import { callServer } from '../../network/call-server'
import type { PresignedUpload } from '../../network/stored-files'

interface AnnouncedFile {
  courseId: string
  fileName: string
  fileSizeBytes: number
}

const presign = async (
  auth: ApiAuth,
  what: string,
  route: string,
  file: AnnouncedFile,
  signal: AbortSignal | undefined,
) => {
  const { upload } = await callServer<{ upload: PresignedUpload }>(auth, {
    what,
    method: 'POST',
    path: `/api/courses/uploads/${route}`,
    body: { ...file, contentType: 'application/zip' },
    signal,
  })
  return upload
}

export const presignCourseUpload = (auth: ApiAuth, file: AnnouncedFile, signal?: AbortSignal) =>
  presign(auth, 'presign upload', 'presign', file, signal)

export const presignSourceUpload = (auth: ApiAuth, file: AnnouncedFile, signal?: AbortSignal) =>
  presign(auth, 'presign source upload', 'source-presign', file, signal)

/** A field without a value is left out. */
export interface NewCourseVersion {
  courseId: string
  /** The main package. */
  objectKey: string
  windowsObjectKey?: string | undefined
  linuxObjectKey?: string | undefined
  macObjectKey?: string | undefined
  sourceObjectKey?: string | undefined
  engineVersion?: string | undefined
  autoMigrated?: boolean | undefined
  migratedFromEngineVersion?: string | undefined
  migratedFromVersionId?: string | undefined
  title: string
  courseLocation?: string | undefined
  courseElevation: number | null
  teeBoxes?: unknown[] | undefined
  holes?: unknown[] | undefined
}

/** Creates the version. Never stopped half-way: nobody would know whether it exists. */
export async function completeCourseUpload(
  auth: ApiAuth,
  version: NewCourseVersion,
): Promise<{ id: string; title: string }> {
  const { course } = await callServer<{ course: { id: string; title: string } }>(auth, {
    what: 'complete upload',
    method: 'POST',
    path: '/api/courses/uploads/complete',
    body: version,
  })
  return course
}
