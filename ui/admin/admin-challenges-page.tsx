import { UnbuiltPage } from '../frame/unbuilt-page'

export default function AdminChallengesPage() {
  return <UnbuiltPage title="Challenges" />
}
