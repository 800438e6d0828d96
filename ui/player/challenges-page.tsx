import { UnbuiltPage } from '../frame/unbuilt-page'

export default function ChallengesPage() {
  return <UnbuiltPage title="Challenges" />
}
