import { useEffect, useRef, useState } from 'react'
import type { ApiAuth } from '../../../bridge/types/sync'
import type { PublishProgress } from '../../../bridge/types/ue5'
import { getBridge } from '../../frame/bridge'
import { showFailure } from '../../frame/failure-text'
import { showToast } from '../../kit/toast'

/** Uploads a package as the course's new live version. */
export function usePublish(auth: ApiAuth | null, onEnded: () => void) {
  const bridge = getBridge()
  const [publishingPath, setPublishingPath] = useState<string | null>(null)
  const [progress, setProgress] = useState<PublishProgress | null>(null)
  const isPublishing = useRef(false)
  useEffect(() => getBridge()?.onPublishProgress(setProgress), [])

  async function publish(path: string) {
    if (!bridge || !auth) return
    // Another may have begun while a file was being chosen.
    if (isPublishing.current) return showToast('A publish is already in progress')
    isPublishing.current = true
    setPublishingPath(path)
    setProgress(null)
    try {
      const { courseTitle } = await bridge.publishExport(auth, path)
      showToast(`Published ${courseTitle || 'course'}`, 'success')
    } catch (error) {
      showFailure(error, 'Publish failed')
    }
    // Also after a failure: the version may be there, and only the answer lost.
    onEnded()
    isPublishing.current = false
    setPublishingPath(null)
  }

  async function chooseZip() {
    try {
      const path = await bridge?.pickExportZip()
      if (path) await publish(path)
    } catch (error) {
      showFailure(error, 'Publish failed')
    }
  }

  return {
    publishingPath,
    progress: publishingPath ? progress : null,
    canPublish: auth !== null && !publishingPath,
    publish,
    chooseZip,
  }
}

export type Publishing = ReturnType<typeof usePublish>
