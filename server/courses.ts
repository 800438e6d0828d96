import { path, query } from './address'
import type { ServerClient } from './server-client'
import type {
  BuildMap,
  CourseFile,
  CourseList,
  CourseListOptions,
  CoursePluginRecord,
  CourseRecords,
  CourseReply,
  NewCourseVersion,
  PresignedUpload,
  PublishedVersion,
  TeeBox,
  UpgradeCandidate,
} from './types/courses'

const version = (courseId: string, versionId: string) =>
  path`/api/courses/${courseId}/versions/${versionId}`

const announced = ({ name, type, size }: CourseFile, courseId: string) => ({
  courseId,
  fileName: name,
  contentType: type || 'application/octet-stream',
  fileSizeBytes: size,
})

export const coursesEndpoints = ({ putOrDelete, signedIn }: ServerClient) => ({
  listMine: ({ limit = 20, offset = 0, sort, search }: CourseListOptions = {}) =>
    signedIn.get<CourseList>(
      `/api/courses${query({ limit, offset, sort: sort || null, search: search?.trim() || null })}`,
    ),

  getCourse: (courseId: string) => signedIn.get<CourseReply>(path`/api/courses/${courseId}`),

  getCourseCard: (courseId: string) =>
    signedIn.get<CourseReply>(path`/api/courses/${courseId}` + query({ spline: false })),

  /** The map drawn from a build, or null when there is none to download. */
  async getBuildMap(buildId: string): Promise<BuildMap | null> {
    const { downloadUrl, canvasSizeMeters } = await signedIn.get<{
      downloadUrl?: string | null
      canvasSizeMeters?: number
    }>(path`/api/courses/builds/${buildId}/map`)
    if (!downloadUrl) return null
    // The address is signed by itself; our own headers would make the store refuse it.
    const response = await fetch(downloadUrl)
    if (!response.ok) return null
    const map = (await response.json()) as BuildMap
    return { ...map, canvasSizeMeters: canvasSizeMeters ?? map.canvasSizeMeters }
  },

  getRecords: (
    courseId: string,
    { presetId, limit = 5 }: { presetId?: string | null; limit?: number } = {},
  ) =>
    signedIn.get<CourseRecords>(
      path`/api/courses/${courseId}/records` + query({ presetId: presetId || null, limit }),
    ),

  presignUpload: (file: CourseFile, courseId: string) =>
    signedIn.post<{ upload: PresignedUpload }>(
      '/api/courses/uploads/presign',
      announced(file, courseId),
    ),

  /** For the archived source that a version was cooked from. */
  presignSourceUpload: (file: CourseFile, courseId: string) =>
    signedIn.post<{ upload: PresignedUpload }>(
      '/api/courses/uploads/source-presign',
      announced(file, courseId),
    ),

  completeUpload: (record: NewCourseVersion) =>
    signedIn.post<{ course: { id: string; title: string } }>(
      '/api/courses/uploads/complete',
      record,
    ),

  recordPlugin: (courseId: string, ue5Import: CoursePluginRecord) =>
    signedIn.patch<void>(path`/api/courses/${courseId}`, { ue5Import }),

  listUpgradeCandidates: (engine: string) =>
    signedIn.get<{ items?: UpgradeCandidate[] }>(
      `/api/courses/upgrade-candidates${query({ engine, scope: 'all' })}`,
    ),

  deleteCourse: (courseId: string) => signedIn.delete(path`/api/courses/${courseId}`),

  setFavourite: (courseId: string, on: boolean) =>
    putOrDelete(path`/api/courses/${courseId}/favourite`, on),

  listFavourites: () => signedIn.get<CourseList>('/api/courses/favourites'),

  listVersions: (courseId: string) =>
    signedIn.get<{ items: PublishedVersion[] }>(path`/api/courses/${courseId}/versions`),

  getVersionDownloadUrl: (courseId: string, versionId: string, platform?: string | null) =>
    signedIn.get<{ downloadUrl: string }>(
      `${version(courseId, versionId)}/download${query({ platform: platform || null })}`,
    ),

  getVersionSourceUrl: (courseId: string, versionId: string) =>
    signedIn.get<{ downloadUrl?: string }>(`${version(courseId, versionId)}/source-download`),

  setActiveVersion: (courseId: string, versionId: string) =>
    signedIn.patch(version(courseId, versionId), { isActive: true }),

  deactivateVersion: (courseId: string, versionId: string) =>
    signedIn.patch(version(courseId, versionId), { isActive: false }),

  deleteVersion: (courseId: string, versionId: string) =>
    signedIn.delete<void>(version(courseId, versionId)),

  updateVersionTeeBoxes: (courseId: string, versionId: string, teeBoxes: TeeBox[]) =>
    signedIn.patch(version(courseId, versionId), { teeBoxes }),
})
