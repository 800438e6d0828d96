import { UnbuiltPage } from '../frame/unbuilt-page'

export default function CourseGuidePage() {
  return <UnbuiltPage title="Course guide" />
}
