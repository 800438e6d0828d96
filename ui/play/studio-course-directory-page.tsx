import { UnbuiltPage } from '../frame/unbuilt-page'

export default function StudioCourseDirectoryPage() {
  return <UnbuiltPage title="Plotwright" />
}
