import { useQuery } from '@tanstack/react-query'
import { Navigate, useParams } from 'react-router'
import { coursesApi } from '../frame/api/server'
import { Page } from '../frame/page'
import { ErrorState } from '../kit/error-state'
import { guideAddress } from './guide-address'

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
    return <Navigate to={guideAddress(directoryId, 'unrealImport')} replace />
  }
  // A build that belongs to no course of the directory has no guide to go to.
  const isLost = isError || data !== undefined
  return (
    <Page>
      {isLost ? (
        <ErrorState title="This build couldn't be opened." />
      ) : (
        <p role="status">Opening your build…</p>
      )}
    </Page>
  )
}
