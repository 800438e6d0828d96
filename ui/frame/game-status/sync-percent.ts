import type { SyncProgress } from '../../../bridge/types/sync'

export function syncPercent({ bytesDone, bytesTotal, filesDone, filesTotal }: SyncProgress) {
  if (bytesTotal > 0) return Math.round((bytesDone / bytesTotal) * 100)
  if (filesTotal > 0) return Math.round((filesDone / filesTotal) * 100)
  return 0
}
