import { path, query } from './address'
import type { ServerClient } from './server-client'
import type { SearchFilters } from './types/directory'
import type { NewCourseProposal, ProposalReply, RevertResult } from './types/edits'

export const editsEndpoints = ({ signedIn }: ServerClient) => ({
  /** Takes back everything the author changed, on every course. */
  revertAuthor: (authorId: string) =>
    signedIn.post<RevertResult>(path`/api/edits/admin/authors/${authorId}/revert`),

  proposeAddCourse: (proposal: NewCourseProposal) =>
    signedIn.post<ProposalReply>('/api/edits/directory/courses', proposal),

  myEditedCourses: () => signedIn.get('/api/edits/directory/edited'),

  listForCourse: (courseId: string, filters: SearchFilters = {}) =>
    signedIn.get(path`/api/edits/courses/${courseId}` + query(filters)),
})
