/*
 * Installs an exported package into the player's game, removes it again, and keeps the list of
 * such installs current. The list is read for all courses at once and narrowed to this one on
 * return. It is marked stale after a successful install, after each uninstall attempt and when the
 * window gets the focus.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { getBridge } from '../../frame/bridge'
import { showFailure } from '../../frame/failure-text'
import { showToast } from '../../kit/toast'
import { ue5Keys } from '../ue5-queries'
import { testInstallOf, testTargetWords } from './course-exports'

/** Exports tried out in the player's own game, without publishing them. */
export function useTestInstalls(projectId: string) {
  const bridge = getBridge()
  const cache = useQueryClient()
  const { data } = useQuery({
    queryKey: ue5Keys.testInstalls,
    // The query is enabled only when there is a bridge, which is what the assertion relies on.
    queryFn: () => bridge!.listTestInstalls(),
    enabled: bridge !== null,
    staleTime: 0,
  })
  // Holds the path and not a mere flag, so that the package being installed can be told from the
  // others. While it is set, no other package can be installed either.
  const [installingPath, setInstallingPath] = useState<string | null>(null)
  const [isUninstalling, setUninstalling] = useState(false)
  const reload = () => cache.invalidateQueries({ queryKey: ue5Keys.testInstalls })

  // The game may have been changed meanwhile.
  useEffect(() => {
    const look = () => void cache.invalidateQueries({ queryKey: ue5Keys.testInstalls })
    addEventListener('focus', look)
    return () => removeEventListener('focus', look)
  }, [cache])

  async function install(path: string) {
    if (!bridge || installingPath) return
    setInstallingPath(path)
    try {
      const result = await bridge.installExportToGame(path, projectId)
      if (result.ok) {
        const where = result.target === 'dev-package' ? ' into the dev package' : ''
        const name = result.courseName || 'course'
        showToast(`Installed ${name}${where} — relaunch the game to play-test`, 'success')
        void reload()
      } else showToast(result.error || 'Install to game failed')
    } catch (error) {
      showFailure(error, 'Install to game failed')
    }
    // Reached after a failure as well, since the catch above doesn't rethrow; otherwise one failed
    // install would block all later ones.
    setInstallingPath(null)
  }

  async function uninstall() {
    if (!bridge || isUninstalling) return
    setUninstalling(true)
    try {
      // An answer with ok true and removed 0 is no failure: there was nothing to remove, and the
      // player is told so.
      const { ok, removed, error } = await bridge.uninstallTestCourse(projectId)
      if (!ok) showToast(error || 'Uninstall failed')
      else if (removed > 0) {
        showToast(
          'Removed the test build — relaunch the game to get the published version',
          'success',
        )
      } else showToast('No test build was installed', 'success')
    } catch (error) {
      showFailure(error, 'Uninstall failed')
    }
    setUninstalling(false)
    void reload()
  }

  return {
    installed: testInstallOf(data?.installs ?? [], projectId),
    target: testTargetWords(data?.target),
    installingPath,
    isUninstalling,
    install,
    uninstall,
    reload,
  }
}

export type TestInstalls = ReturnType<typeof useTestInstalls>
