import { UnbuiltPage } from '../frame/unbuilt-page'

export default function StatsPage() {
  return <UnbuiltPage title="Stats" />
}
