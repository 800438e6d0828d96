import { useEffect } from 'react'
import type { ApiAuth } from '../../../bridge/types/sync'
import type { PublishProgress } from '../../../bridge/types/ue5'
import { getBridge } from '../../frame/bridge'
import { showFailure } from '../../frame/failure-text'
import { createValueStore, useStoreValue } from '../../frame/value-store'
import { showToast } from '../../kit/toast'

/** The host publishes one package at a time, and goes on when the page is left. */
const running = createValueStore<{ path: string; progress: PublishProgress | null } | null>(null)

/** Uploads a package as the course's new live version. */
export function usePublish(auth: ApiAuth | null, onEnded: () => void) {
  const bridge = getBridge()
  const { path: publishingPath = null, progress = null } = useStoreValue(running) ?? {}
  useEffect(
    () =>
      getBridge()?.onPublishProgress(progress => {
        const now = running.get()
        if (now) running.set({ ...now, progress })
      }),
    [],
  )

  async function publish(path: string) {
    if (!bridge || !auth) return
    // Another may have begun while a file was being chosen.
    if (running.get()) return showToast('A publish is already in progress')
    running.set({ path, progress: null })
    try {
      const { courseTitle } = await bridge.publishExport(auth, path)
      showToast(`Published ${courseTitle || 'course'}`, 'success')
    } catch (error) {
      showFailure(error, 'Publish failed')
    }
    // Also after a failure: the version may be there, and only the answer lost.
    onEnded()
    running.set(null)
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
    progress,
    canPublish: auth !== null && !publishingPath,
    publish,
    chooseZip,
  }
}

export type Publishing = ReturnType<typeof usePublish>
