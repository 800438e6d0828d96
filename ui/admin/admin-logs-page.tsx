import { UnbuiltPage } from '../frame/unbuilt-page'

export default function AdminLogsPage() {
  return <UnbuiltPage title="Logs" />
}
