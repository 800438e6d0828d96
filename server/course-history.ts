import { path, query } from './address'
import type { ServerClient } from './server-client'
import type { HistoryPage, OsmDifference, PutBackResult } from './types/course-history'
import type { RevertResult } from './types/edits'

const history = '/api/course-history'

export const courseHistoryEndpoints = ({ signedIn }: ServerClient) => ({
  versions: (courseId: string, before?: string | null) =>
    signedIn.get<HistoryPage>(history + path`/${courseId}` + query({ before: before || null })),

  index: (search = '', offset = 0) => signedIn.get(history + query({ search, offset })),

  revertVersion: (courseId: string, changesetId: string) =>
    signedIn.post<RevertResult>(history + path`/${courseId}/versions/${changesetId}/revert`),

  putBackVersion: (courseId: string, changesetId: string) =>
    signedIn.post<PutBackResult>(history + path`/${courseId}/versions/${changesetId}/put-back`),

  putBackChanges: (courseId: string, changeIds: string[]) =>
    signedIn.post<PutBackResult>(history + path`/${courseId}/changes/put-back`, { changeIds }),

  revertAuthorOnCourse: (courseId: string, authorId: string) =>
    signedIn.post<RevertResult>(history + path`/${courseId}/authors/${authorId}/revert`),

  osmDiff: (courseId: string) =>
    signedIn.get<{ differences: OsmDifference[] }>(history + path`/${courseId}/osm-diff`),

  revertToOsm: (courseId: string, featureId: string, field: string | null) =>
    signedIn.post(history + path`/${courseId}/sources/${featureId}/revert-to-osm`, { field }),
})
