import { UnbuiltPage } from '../frame/unbuilt-page'

export default function RangeSessionPage() {
  return <UnbuiltPage title="Range session" />
}
