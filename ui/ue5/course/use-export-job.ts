import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { getBridge } from '../../frame/bridge'
import { failureText } from '../../frame/failure-text'
import { showToast } from '../../kit/toast'
import { ensurePlotwrightProject } from '../ensure-plotwright-project'
import {
  afterEditorNews,
  briefMessage,
  type ExportJob,
  newExport,
  noExport,
  runningExport,
} from './export-job'

type Options = {
  courseId: string
  /** Asked before the editor is started. */
  mayStart: () => Promise<boolean>
  /** There may be new packages and plugins. */
  onExported: () => void
}

/**
 * The export of a course. The host runs it, so it goes on when the page is left, and a page that
 * is opened meanwhile shows it again.
 */
export function useExportJob({ courseId, mayStart, onExported }: Options) {
  const cache = useQueryClient()
  const [job, setJob] = useState<ExportJob>(noExport)
  const isStarting = useRef(false)
  /** Until the host has the export, and can stop it itself. */
  const preparing = useRef<AbortController>(undefined)

  const exported = useEffectEvent(() => {
    void cache.invalidateQueries({ queryKey: ['courses', 'detail', courseId] })
    onExported()
  })
  useEffect(() => {
    const bridge = getBridge()
    if (!bridge) return
    let isOpen = true
    const unsubscribe = bridge.onUe5Progress(news => {
      setJob(before => afterEditorNews(before, news, Date.now()))
      if (news.phase === 'done') exported()
    })
    // Without an answer the page is as one that was opened with no export running.
    bridge.getUe5JobStatus(courseId).then(
      record => isOpen && record?.state === 'running' && setJob(runningExport(record)),
      () => {},
    )
    return () => {
      isOpen = false
      unsubscribe()
    }
  }, [courseId])

  async function run(plugin: string) {
    const bridge = getBridge()
    if (!bridge || job.busy || !(await mayStart())) return
    setJob(newExport)
    const fail = (text: string) => {
      setJob(before => ({ ...before, busy: false, error: text }))
      showToast(briefMessage(text))
    }
    const tellCancelled = () => {
      setJob(before => ({ ...before, busy: false, cancelled: true }))
      showToast('Export cancelled', 'info')
    }
    const { signal } = (preparing.current = new AbortController())
    try {
      await ensurePlotwrightProject(undefined, signal)
      preparing.current = undefined
      const { ok, cancelled, error } = await bridge.exportCourseViaUe5(plugin, courseId)
      if (cancelled) tellCancelled()
      else if (ok) {
        setJob(before => ({ ...before, busy: false }))
        showToast(`Exported ${plugin} — ready to publish`, 'success')
        onExported()
      } else fail(error || 'Export failed')
    } catch (error) {
      if (signal.aborted) tellCancelled()
      else fail(failureText(error, 'Export failed'))
    }
  }

  return {
    job,
    async start(plugin: string) {
      // The questions before an export take a while, and a second click may fall into it.
      if (isStarting.current) return
      isStarting.current = true
      await run(plugin).finally(() => {
        isStarting.current = false
      })
    },
    cancel() {
      preparing.current?.abort()
      return getBridge()?.cancelUe5()
    },
  }
}
