import { useQueryClient } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import type { Bridge } from '../../../bridge/operations'
import type { CourseVersions } from '../../../bridge/types/ue5'
import { getBridge } from '../../frame/bridge'
import { showFailure } from '../../frame/failure-text'
import { showToast } from '../../kit/toast'
import { ensurePlotwrightProject } from '../ensure-plotwright-project'
import { localVersionsKey } from '../local-versions'

/** Work on the course's plugins in the editor project, one piece at a time. */
export function usePluginWork(
  courseId: string,
  ensureEngine: () => Promise<boolean>,
  isExporting: boolean,
) {
  const bridge = getBridge()
  const cache = useQueryClient()
  const [isBusy, setBusy] = useState(false)
  const isRunning = useRef(false)
  const isOpening = useRef(false)

  /** The host answers with the plugins as they are afterwards. True when it went well. */
  async function change(
    start: () => Promise<CourseVersions>,
    words: { begun?: string; done: string; failed: string },
  ): Promise<boolean> {
    if (isRunning.current) return false
    isRunning.current = true
    setBusy(true)
    if (words.begun) showToast(words.begun, 'info')
    try {
      const { versions } = await start()
      cache.setQueryData(localVersionsKey(courseId), versions)
      showToast(words.done, 'success')
      return true
    } catch (error) {
      showFailure(error, words.failed)
      return false
    } finally {
      isRunning.current = false
      setBusy(false)
    }
  }

  async function open(host: Bridge, plugin: string) {
    if (!(await ensureEngine())) return
    try {
      await ensurePlotwrightProject()
    } catch (error) {
      showFailure(error, 'Plotwright setup failed')
      return
    }
    try {
      const { launched, error } = await host.launchCourse(plugin)
      if (!launched) showToast(error || 'Could not open in UE5')
    } catch (error) {
      showFailure(error, 'Could not open in UE5')
    }
  }

  return {
    isBusy,
    change,

    async openInEditor(plugin: string) {
      // The project may be brought up to date first; a second click must not open it twice.
      if (!bridge || isExporting || isOpening.current) return
      isOpening.current = true
      await open(bridge, plugin).finally(() => {
        isOpening.current = false
      })
    },

    async duplicate(plugin: string) {
      if (!bridge || isBusy || isExporting || !(await ensureEngine())) return
      await change(() => bridge.duplicateCourseVersion(courseId, plugin), {
        begun: 'Duplicating copy — this opens UE5 in the background…',
        done: 'Duplicated copy',
        failed: 'Could not duplicate copy',
      })
    },

    async remove(plugin: string): Promise<boolean> {
      if (!bridge) return false
      return change(() => bridge.deleteCourseVersion(courseId, plugin), {
        done: 'Deleted copy',
        failed: 'Could not delete version',
      })
    },

    async openFolder(plugin: string) {
      try {
        await bridge?.revealCourseVersion(courseId, plugin)
      } catch (error) {
        showFailure(error, 'Could not open the folder')
      }
    },
  }
}

export type PluginWork = ReturnType<typeof usePluginWork>
