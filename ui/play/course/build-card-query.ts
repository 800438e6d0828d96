import { queryOptions } from '@tanstack/react-query'
import { coursesApi } from '../../frame/api/server'

/** The card of a course that a player built. */
export const buildCardQuery = (courseId: string) =>
  queryOptions({
    queryKey: ['courses', 'card', courseId],
    queryFn: async () => (await coursesApi.getCourseCard(courseId)).course,
  })
