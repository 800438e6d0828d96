import { useParams } from 'react-router'
import { lazyPage } from '../frame/lazy-page'

const NewCoursePage = lazyPage(() => import('./guide/new-course-page'))
const CourseGuidePage = lazyPage(() => import('./guide/course-guide-page'))

export default function GuideRouteSwitch() {
  return useParams().directoryId === 'new' ? <NewCoursePage /> : <CourseGuidePage />
}
