import { UnbuiltPage } from '../frame/unbuilt-page'

export default function PlayPage() {
  return <UnbuiltPage title="Play" />
}
