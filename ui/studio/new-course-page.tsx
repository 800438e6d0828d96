import { UnbuiltPage } from '../frame/unbuilt-page'

export default function NewCoursePage() {
  return <UnbuiltPage title="Add a course" />
}
