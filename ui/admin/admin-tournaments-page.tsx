import { UnbuiltPage } from '../frame/unbuilt-page'

export default function AdminTournamentsPage() {
  return <UnbuiltPage title="Tournaments" />
}
