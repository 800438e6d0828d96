import { useQuery } from '@tanstack/react-query'
import { Navigate, useParams } from 'react-router'
import { coursesApi } from '../frame/api/courses'
import { Page } from '../frame/page'

/** Leads a build's own studio address to the guide of its course. */
export default function StudioRedirect() {
  const { courseId = '' } = useParams()
  const { data, isError } = useQuery({
    queryKey: ['courses', 'detail-card', courseId],
    queryFn: () => coursesApi.getCourseCard(courseId),
    staleTime: 300_000,
  })
  const directoryId = data?.course.directoryCourseId
  if (directoryId) {
    const guide = `/app/play/courses/${encodeURIComponent(directoryId)}/guide/unrealImport`
    return <Navigate to={guide} replace />
  }
  return <Page>{isError ? "This build couldn't be opened." : 'Opening your build…'}</Page>
}
