import { UnbuiltPage } from '../frame/unbuilt-page'

export default function AdminContentPage() {
  return <UnbuiltPage title="Release notes & announcements" />
}
