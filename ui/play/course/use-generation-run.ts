import { useEffect, useRef, useState } from 'react'
import type { GameLaunchOptions } from '../../../bridge/types/game'
import type { ElevationSourceGroup } from '../../../server/types/directory'
import { getBridge } from '../../frame/bridge'
import { failureText } from '../../frame/failure-text'
import { pageLeft } from '../../frame/host-job'
import { generateCourseForPlay } from '../../terrain/generation/generate-course'
import type { CoursePick } from '../directory/course-pick'
import { type GenerationRun, startRun, withProgress } from './generation-run'
import { backOf } from './open-place'

const idle: GenerationRun = { phase: 'idle' }

export type LaunchGame = (options?: GameLaunchOptions) => Promise<boolean>

/** Makes one course ready and starts the game on it. Leaving the page cancels that. */
export function useGenerationRun(
  place: CoursePick,
  elevation: ElevationSourceGroup | null,
  onLaunch: LaunchGame,
  /** The course is ready, which may have changed what is known of it. */
  onMade: () => void,
) {
  const [state, setState] = useState<{ place: CoursePick; run: GenerationRun }>({
    place,
    run: idle,
  })
  const run = state.place === place ? state.run : idle
  const current = useRef<AbortController | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another course ends the work for this one
  useEffect(
    () => () => {
      current.current?.abort(pageLeft)
      current.current = null
    },
    [place],
  )

  async function start(zip: boolean) {
    // A double click starts it once.
    if (current.current) return
    const work = new AbortController()
    current.current = work
    const change = (edit: (run: GenerationRun) => GenerationRun) => {
      if (current.current === work) setState(({ run }) => ({ place, run: edit(run) }))
    }
    change(() => startRun(zip, Date.now()))
    try {
      const made = await generateCourseForPlay({
        place: { directoryId: place.directoryId, backDirectoryId: backOf(place) },
        elevation,
        zipOnly: zip,
        signal: work.signal,
        onProgress: progress => change(run => withProgress(run, progress, Date.now())),
      })
      if (work.signal.aborted) throw new Error('Cancelled')
      onMade()
      const { courseId, backCourseId, runtimeZipPath: zipPath } = made
      change(run =>
        run.phase === 'running'
          ? {
              ...run,
              phase: 'done',
              endedAt: Date.now(),
              zipPath,
              ...(!zip && { launch: 'asked' }),
            }
          : run,
      )
      if (zip) {
        const folder = zipPath?.replace(/[\\/][^\\/]*$/, '')
        // Some desktops answer only once the folder is closed again.
        if (folder)
          void getBridge()
            ?.openPath(folder)
            .catch(() => {})
        return
      }
      const hasStarted = await onLaunch({
        directoryCourseId: courseId,
        ...(backCourseId && { backDirectoryCourseId: backCourseId }),
      })
      const launch = hasStarted ? 'started' : 'refused'
      change(run => (run.phase === 'done' ? { ...run, launch } : run))
    } catch (failure) {
      const error = failureText(failure, 'Generation failed')
      change(run =>
        run.phase === 'idle' ? run : { ...run, phase: 'failed', error, endedAt: Date.now() },
      )
    } finally {
      if (current.current === work) current.current = null
    }
  }

  function cancel() {
    current.current?.abort()
    // Tiles that are being cut are finished first.
    setState(({ place, run }) => ({
      place,
      run: run.phase === 'running' ? { ...run, isCancelling: true } : run,
    }))
  }

  return { run, start, cancel }
}
