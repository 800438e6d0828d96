import { Link, useParams } from 'react-router'
import { useEditableCard } from '../courses/course-queries'
import { ApiError } from '../frame/api/request'
import { lazyPage } from '../frame/lazy-page'
import { ErrorState } from '../kit/error-state'

const NewCoursePage = lazyPage(() => import('./guide/new-course-page'))
const CourseGuidePage = lazyPage(() => import('./guide/course-guide-page'))

export default function GuideRouteSwitch() {
  const { directoryId = '' } = useParams()
  const isNew = directoryId === 'new'
  const { data, error } = useEditableCard(directoryId, !isNew)
  if (isNew) return <NewCoursePage />
  if (data || !(error instanceof ApiError) || error.status !== 404) return <CourseGuidePage />
  return (
    <ErrorState title="This course isn't in the directory">
      <p>It may have been merged with another one.</p>
      <Link to="/app/play">Find a course</Link>
    </ErrorState>
  )
}
