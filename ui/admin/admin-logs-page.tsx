import { LogsViewer } from './logs/logs-viewer'

export default function AdminLogsPage() {
  return <LogsViewer />
}
