import { useQuery } from '@tanstack/react-query'
import { Navigate, useParams } from 'react-router'
import { coursesApi } from '../frame/api/server'
import { Page } from '../frame/page'
import { ReadState } from '../frame/read-state'
import { ErrorState } from '../kit/error-state'
import { guideAddress } from './guide-address'

/** Leads a build's own studio address to the guide of its course. */
export default function StudioRedirect() {
  const { courseId = '' } = useParams()
  const build = useQuery({
    queryKey: ['courses', 'detail-card', courseId],
    queryFn: () => coursesApi.getCourseCard(courseId),
    staleTime: 300_000,
  })
  const directoryId = build.data?.course.directoryCourseId
  if (directoryId) {
    return <Navigate to={guideAddress(directoryId, 'unrealImport')} replace />
  }
  const failed = "This build couldn't be opened."
  return (
    <Page>
      {build.data ? (
        // One that belongs to no course of the directory has no guide to go to.
        <ErrorState title={failed} />
      ) : (
        <ReadState isWhole read={build} loading="Opening your build…" failed={failed} />
      )}
    </Page>
  )
}
