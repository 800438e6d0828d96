import { UnbuiltPage } from '../frame/unbuilt-page'

export default function RoundPage() {
  return <UnbuiltPage title="Round" />
}
