import { queryOptions } from '@tanstack/react-query'
import { getBridge } from '../frame/bridge'

export const localVersionsKey = (projectId: string) => ['local-course-versions', projectId]

/** The course's plugins in the editor project of this machine; none in the web app. */
export const localVersionsQuery = (projectId: string) =>
  queryOptions({
    queryKey: localVersionsKey(projectId),
    queryFn: async () => (await getBridge()?.listCourseVersions(projectId))?.versions ?? [],
  })
