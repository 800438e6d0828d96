import { rm } from 'node:fs/promises'
import { basename } from 'node:path'
import type { HostJob, HostJobNews } from '../../../bridge/types/host-job'
import type { Ue5JobRecord, Ue5ProgressEvent } from '../../../bridge/types/ue5'
import { errorMessage } from '../../error-message'
import type { Caller, HandlerTable } from '../../handlers'
import type { HostContext } from '../../host-context'
import { findPlugin } from '../course-plugins'
import { editorContext } from '../editor-jobs'
import { exportCourse } from './export-course'
import { publishExport, publishWorkFolder } from './publish-export'

/** Lines that tell somebody who waits how far the export is. */
const worthReporting = /PY_EXPORT|ExportCourse|LogCook|LogUAT|Error:/

/** Cooking courses in the editor, and publishing what came of it. */
export function registerExports(handlers: HandlerTable, host: HostContext): void {
  // Archives that a launcher which was killed has left.
  rm(publishWorkFolder(host), { recursive: true, force: true }).catch(() => {})

  /** The latest of each course. The host's list forgets those whose end was heard. */
  const exports = new Map<string, HostJob>()
  const keyOf = (courseId: unknown) => (typeof courseId === 'string' ? courseId.toLowerCase() : '')

  handlers.handle('getUe5JobStatus', (_caller, courseId) => {
    const latest = exports.get(keyOf(courseId))
    return latest ? exportRecord(latest) : null
  })

  handlers.handle('exportCourseViaUe5', (caller, plugin, courseId) => {
    const about = { kind: 'export', courseId, subject: plugin, files: [plugin] } as const
    return host.jobs.run(caller, about, async (signal, page) => {
      const notDone = { ok: false, zipName: null, cancelled: false }
      const { installDir } = await host.settings.getSettings()
      if (!(await findPlugin(installDir, plugin))) {
        console.error(`[ue5] export failed for ${plugin}: the plugin isn't on this machine`)
        return { ...notDone, error: "This course isn't imported on this machine" }
      }
      const startedAt = Date.now()
      const key = keyOf(courseId)
      const listed = host.jobs.list().findLast(({ kind }) => kind === 'export')
      if (key && listed) exports.set(key, listed)
      const report = progressReporter(page, key !== '')
      try {
        report({ phase: 'exporting', stepId: 'boot', message: 'Launching the headless UE editor…' })
        const editor = await editorContext(host)
        const { zipName } = await exportCourse(host, editor, plugin, {
          signal,
          onLine: report.line,
        })
        report({ phase: 'done', message: `Exported ${zipName}` })
        return { ok: true, zipName, cancelled: false }
      } catch (error) {
        if (signal.aborted) {
          report({ phase: 'cancelled' })
          return { ...notDone, cancelled: true }
        }
        const text = errorMessage(error)
        const seconds = Math.round((Date.now() - startedAt) / 1000)
        console.error(
          `[ue5] export failed for ${plugin} after ${seconds} s: ${text.slice(0, 2000)}`,
        )
        report({ phase: 'error', error: text })
        return { ...notDone, error: text }
      }
    })
  })

  handlers.handle('publishExport', (caller, auth, zipPath, expectedCourseId) => {
    const files: string[] = []
    const about = { kind: 'publish', subject: basename(String(zipPath)), files } as const
    return host.jobs.run(caller, about, (signal, page) =>
      publishExport(host, auth, zipPath, files, {
        signal,
        expectedCourseId,
        onProgress: progress => page.send('publishProgress', progress),
      }),
    )
  })
}

const endStates = new Map<string, Ue5JobRecord['state']>([
  ['done', 'finished'],
  ['cancelled', 'cancelled'],
  ['error', 'error'],
])

function exportRecord({ courseId = '', news }: HostJob): Ue5JobRecord {
  const events = news as HostJobNews<Ue5ProgressEvent>[]
  const { phase, error } = events.at(-1)!.word
  return {
    courseId,
    kind: 'export',
    state: endStates.get(phase) ?? 'running',
    ...(error && { error }),
    stepTimeline: events.flatMap(({ at, word }) => (word.stepId ? { id: word.stepId, at } : [])),
    logs: events.flatMap(({ word }) => word.logLine ?? []),
    startedAt: events[0]!.at,
  }
}

/** Sends an export's progress to its page, and the lines of its log where the course is known. */
function progressReporter(page: Caller, isOfCourse: boolean) {
  let isCooking = false
  const report = (event: Ue5ProgressEvent) => page.send('ue5Progress', event)
  const line = (logLine: string) => {
    if (isOfCourse && worthReporting.test(logLine)) report({ phase: 'exporting', logLine })
    if (isCooking || !logLine.includes('PY_EXPORT: running ExportCoursePaks')) return
    isCooking = true
    report({ phase: 'exporting', stepId: 'cook', message: 'Cooking + packaging course (UAT)…' })
  }
  return Object.assign(report, { line })
}
