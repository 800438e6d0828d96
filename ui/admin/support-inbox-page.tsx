import { UnbuiltPage } from '../frame/unbuilt-page'

export default function SupportInboxPage() {
  return <UnbuiltPage title="Support" />
}
