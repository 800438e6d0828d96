import { queryOptions } from '@tanstack/react-query'
import { getBridge } from '../frame/bridge'

/** What belongs to one course has its id behind these. */
export const ue5Keys = {
  localVersions: ['local-course-versions'],
  exports: ['ue5-exports'],
  testInstalls: ['ue5-test-installs'],
  publishedVersions: ['course-versions'],
}

/** The course's plugins in the editor project of this machine; none in the web app. */
export const localVersionsQuery = (projectId: string) =>
  queryOptions({
    queryKey: [...ue5Keys.localVersions, projectId],
    queryFn: async () => (await getBridge()?.listCourseVersions(projectId))?.versions ?? [],
  })
