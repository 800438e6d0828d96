import { UnbuiltPage } from '../frame/unbuilt-page'

export default function MyAssetsPage() {
  return <UnbuiltPage title="My Assets" />
}
