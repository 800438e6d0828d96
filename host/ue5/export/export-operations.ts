import { rm } from 'node:fs/promises'
import { basename } from 'node:path'
import type { Ue5JobRecord, Ue5ProgressEvent } from '../../../bridge/types/ue5'
import { errorMessage } from '../../error-message'
import type { Caller, HandlerTable } from '../../handlers'
import type { HostContext } from '../../host-context'
import { findPlugin } from '../course-plugins'
import { editorContext } from '../editor-jobs'
import { exportCourse } from './export-course'
import { publishExport, publishWorkFolder } from './publish-export'

/** Lines that tell somebody who waits how far the export is. */
const worthTelling = /PY_EXPORT|ExportCourse|LogCook|LogUAT|Error:/
const keptLines = 2000

/** Cooking courses in the editor, and publishing what came of it. */
export function registerExports(handlers: HandlerTable, host: HostContext): void {
  // Archives that a launcher which was killed has left.
  rm(publishWorkFolder(host), { recursive: true, force: true }).catch(() => {})

  /** The latest export of each course. */
  const ue5JobRecords = new Map<string, Ue5JobRecord>()
  const recordKey = (courseId: unknown) =>
    typeof courseId === 'string' ? courseId.toLowerCase() : ''

  handlers.handle(
    'getUe5JobStatus',
    (_caller, courseId) => ue5JobRecords.get(recordKey(courseId)) ?? null,
  )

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
      const key = recordKey(courseId)
      const record: Ue5JobRecord | undefined = key
        ? {
            courseId: String(courseId),
            kind: 'export',
            state: 'running',
            stepTimeline: [],
            logs: [],
            startedAt,
          }
        : undefined
      if (record) ue5JobRecords.set(key, record)
      const tell = progressTeller(page, record)
      try {
        tell({ phase: 'exporting', stepId: 'boot', message: 'Launching the headless UE editor…' })
        const editor = await editorContext(host)
        const { zipName } = await exportCourse(host, editor, plugin, { signal, onLine: tell.line })
        if (record) record.state = 'finished'
        tell({ phase: 'done', message: `Exported ${zipName}` })
        return { ok: true, zipName, cancelled: false }
      } catch (error) {
        if (signal.aborted) {
          if (record) record.state = 'cancelled'
          tell({ phase: 'cancelled' })
          return { ...notDone, cancelled: true }
        }
        const text = errorMessage(error)
        const seconds = Math.round((Date.now() - startedAt) / 1000)
        console.error(
          `[ue5] export failed for ${plugin} after ${seconds} s: ${text.slice(0, 2000)}`,
        )
        if (record) Object.assign(record, { state: 'error', error: text })
        tell({ phase: 'error', error: text })
        return { ...notDone, error: text }
      }
    })
  })

  handlers.handle('publishExport', (caller, auth, zipPath) => {
    const files: string[] = []
    const about = { kind: 'publish', subject: basename(String(zipPath)), files } as const
    return host.jobs.run(caller, about, (signal, page) =>
      publishExport(host, auth, zipPath, files, {
        signal,
        onProgress: progress => page.send('publishProgress', progress),
      }),
    )
  })
}

/** Sends an export's progress to its page and keeps it in the course's record. */
function progressTeller(page: Caller, record: Ue5JobRecord | undefined) {
  let isCooking = false
  const tell = (event: Ue5ProgressEvent) => {
    if (event.stepId) record?.stepTimeline.push({ id: event.stepId, at: Date.now() })
    page.send('ue5Progress', event)
  }
  const line = (logLine: string) => {
    if (record && worthTelling.test(logLine)) {
      record.logs.push(logLine)
      if (record.logs.length > keptLines) record.logs.shift()
      tell({ phase: 'exporting', logLine })
    }
    if (isCooking || !logLine.includes('PY_EXPORT: running ExportCoursePaks')) return
    isCooking = true
    tell({ phase: 'exporting', stepId: 'cook', message: 'Cooking + packaging course (UAT)…' })
  }
  return Object.assign(tell, { line })
}
