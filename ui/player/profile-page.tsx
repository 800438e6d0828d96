import { UnbuiltPage } from '../frame/unbuilt-page'

export default function ProfilePage() {
  return <UnbuiltPage title="Profile" />
}
