import { UnbuiltPage } from '../frame/unbuilt-page'

export default function TournamentsPage() {
  return <UnbuiltPage title="Tournaments" />
}
