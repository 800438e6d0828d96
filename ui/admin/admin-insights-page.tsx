import { UnbuiltPage } from '../frame/unbuilt-page'

export default function AdminInsightsPage() {
  return <UnbuiltPage title="Insights" />
}
