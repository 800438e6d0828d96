import { useEffect, useState } from 'react'
import type { Bridge } from '../../bridge/operations'
import type { AppInfo, AppUpdateStatus } from '../../bridge/types/app'

export const isLauncherUpdate = (status: AppUpdateStatus | null) =>
  status !== null && ['available', 'downloading', 'downloaded'].includes(status.state)

/** The launcher's own version and update. */
export function useLauncherStatus(bridge: Bridge) {
  const [info, setInfo] = useState<AppInfo | null>(null)
  const [update, setUpdate] = useState<AppUpdateStatus | null>(null)
  const [requestFailed, setRequestFailed] = useState(false)

  useEffect(() => {
    const stop = bridge.onAppUpdateStatus(status => {
      setUpdate(status)
      setRequestFailed(false)
    })
    bridge.getAppInfo().then(setInfo, reportUnread)
    // A status that was sent meanwhile is newer than this answer.
    bridge.getAppUpdateStatus().then(first => setUpdate(known => known ?? first), reportUnread)
    return stop
  }, [bridge])

  /** Resolves to false when the check failed. */
  async function check(): Promise<boolean> {
    try {
      const status = await bridge.checkAppUpdate()
      setUpdate(status)
      setRequestFailed(false)
      return status.state !== 'error'
    } catch {
      setRequestFailed(true)
      return false
    }
  }

  return { info, update, checkFailed: requestFailed || update?.state === 'error', check }
}

const reportUnread = (error: unknown) =>
  console.error('Could not read the launcher’s version:', error)
