/** What moving courses to a newer engine asks of the maker's server. */
import type { ApiAuth } from '../../../bridge/types/sync'
import { callServer, serverPath } from '../../network/call-server'

export interface ServerCandidate {
  courseId: string
  courseTitle: string
  versionId: string
  versionNumber: number
  engineVersion?: string | null
  hasSourceArchive?: boolean
}

export async function upgradeCandidatesOf(
  auth: ApiAuth,
  targetEngine: string,
): Promise<ServerCandidate[]> {
  const { items } = await callServer<{ items?: ServerCandidate[] }>(auth, {
    what: 'list upgrade candidates',
    path: `${serverPath`/api/courses/upgrade-candidates?engine=${targetEngine}`}&scope=all`,
  })
  return items ?? []
}

export async function versionDownloadUrl(
  auth: ApiAuth,
  courseId: string,
  versionId: string,
  signal: AbortSignal,
): Promise<string> {
  const { downloadUrl } = await callServer<{ downloadUrl?: string }>(auth, {
    what: 'version pak download url',
    path: serverPath`/api/courses/${courseId}/versions/${versionId}/download?platform=Windows`,
    signal,
  })
  if (!downloadUrl) throw new Error('version download response had no downloadUrl')
  return downloadUrl
}

export async function courseDetailOf(
  auth: ApiAuth,
  courseId: string,
  signal: AbortSignal,
): Promise<{ courseImageUrl?: string | null }> {
  const { course } = await callServer<{ course?: { courseImageUrl?: string | null } }>(auth, {
    what: 'course detail',
    path: serverPath`/api/courses/${courseId}?spline=false`,
    signal,
  })
  if (!course) throw new Error('course response had no course')
  return course
}

export const deleteServerVersion = (auth: ApiAuth, courseId: string, versionId: string) =>
  callServer<void>(auth, {
    what: 'delete version',
    method: 'DELETE',
    path: serverPath`/api/courses/${courseId}/versions/${versionId}`,
  })
