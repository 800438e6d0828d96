/*
 * Opens, duplicates, deletes and reveals a course's plugins through the desktop bridge. Whatever
 * starts the editor passes the engine check first, and opening also brings the project up to date
 * before the launch. Failures end as toasts, except for a removal, whose error stays with the
 * write for its dialog.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useRef } from 'react'
import type { Bridge } from '../../../bridge/operations'
import { getBridge } from '../../frame/bridge'
import { failureText, showFailure } from '../../frame/failure-text'
import { showEndToSamePlayer } from '../../frame/host-job'
import { useWrite } from '../../frame/use-write'
import { showToast } from '../../kit/toast'
import { showDuplicateEnd } from '../editor-job-ends'
import { ensurePlotwrightProject } from '../ensure-plotwright-project'
import { localVersionsQuery } from '../ue5-queries'

/** Work on the course's plugins in the editor project. */
export function usePluginWork(projectId: string, ensureEngine: () => Promise<boolean>) {
  const bridge = getBridge()
  const cache = useQueryClient()
  // A ref and not state, because it has to count at once: a second click may come before the next
  // render.
  const isOpening = useRef(false)
  const removal = useWrite({
    write: (plugin: string) =>
      bridge!.deleteCourseVersion(projectId, plugin).catch(error => {
        // Rethrown with readable text, so that whoever shows the removal's error can use its
        // message as it stands.
        throw new Error(failureText(error, 'Could not delete version'))
      }),
    stale: [localVersionsQuery(projectId).queryKey],
    onSaved: () => showToast('Deleted copy', 'success'),
  })

  async function open(host: Bridge, plugin: string) {
    if (!(await ensureEngine())) return
    try {
      await ensurePlotwrightProject()
    } catch (error) {
      showFailure(error, 'Plotwright setup failed')
      return
    }
    try {
      // A launch can fail in two ways: an answer with launched false, or a rejected call, which
      // the catch handles.
      const { launched, error } = await host.launchCourse(plugin)
      if (!launched) showToast(error || 'Could not open in UE5')
    } catch (error) {
      showFailure(error, 'Could not open in UE5')
    }
  }

  return {
    removal,

    async openInEditor(plugin: string) {
      // The project may be brought up to date first; a second click must not open it twice.
      if (!bridge || isOpening.current) return
      isOpening.current = true
      // The engine check runs outside the try blocks of open, so it may reject; finally still
      // clears the flag, or the plugin couldn't be opened again.
      await open(bridge, plugin).finally(() => {
        isOpening.current = false
      })
    },

    async duplicate(plugin: string) {
      if (!bridge || !(await ensureEngine())) return
      showToast('Duplicating copy — this opens UE5 in the background…', 'info')
      await showEndToSamePlayer(bridge.duplicateCourseVersion(projectId, plugin), answer =>
        showDuplicateEnd(answer, cache),
      )
    },

    async openFolder(plugin: string) {
      try {
        await bridge?.revealCourseVersion(projectId, plugin)
      } catch (error) {
        showFailure(error, 'Could not open the folder')
      }
    },
  }
}

export type PluginWork = ReturnType<typeof usePluginWork>
