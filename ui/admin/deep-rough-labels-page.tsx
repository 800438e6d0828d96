import { UnbuiltPage } from '../frame/unbuilt-page'

export default function DeepRoughLabelsPage() {
  return <UnbuiltPage title="Deep rough labels" />
}
