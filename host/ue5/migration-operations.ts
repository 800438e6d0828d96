import type { OldCourse, Ue5ProgressEvent } from '../../bridge/types/ue5'
import { errorMessage } from '../error-message'
import { isFileNameComponent } from '../files/file-name-component'
import type { HandlerTable } from '../handlers'
import type { HostContext } from '../host-context'
import { coursesClient } from '../network/courses-client'
import { courseDataPath, courseMapPath, isCoursePlugin, isPluginName } from './course-plugin-name'
import { findPlugin } from './course-plugins'
import { editorContext, runEditorJob } from './editor-jobs'
import { copyOlderCourse, scanOlderProject } from './older-project'

/** Bringing courses over from an older copy of the editor project. */
export function registerMigration(handlers: HandlerTable, host: HostContext): void {
  handlers.handle('listOldCourses', (_caller, project) =>
    typeof project === 'string' && project ? scanOlderProject(project) : [],
  )

  handlers.handle('migrateExistingCourse', (caller, auth, courseId, olderProject, course) =>
    host.jobs.run(
      caller,
      { kind: 'migration', courseId, subject: course?.plugin, files: [course?.plugin] },
      async (signal, page) => {
        const notDone = { ok: false, plugin: null, holes: null, cancelled: false }
        const { installDir } = await host.settings.getSettings()
        const refusal = await whyNot(installDir, courseId, olderProject, course)
        if (refusal) return { ...notDone, error: refusal }
        const { plugin } = course
        const report = (event: Ue5ProgressEvent) => page.send('ue5Progress', event)
        try {
          report({ phase: 'transferring', message: 'Copying course files into the project…' })
          await copyOlderCourse(installDir, olderProject, course)
          const verb = course.migrated ? 'Verifying' : 'Migrating'
          report({ phase: 'migrating', message: `${verb} course in UE5 (headless)…` })
          const { holes } = await runEditorJob(
            host,
            'migrateCourse',
            await editorContext(host),
            [course.mapPackagePath, courseMapPath(plugin)],
            {
              signal,
              onLine(line) {
                const message = migrateProgressText(line)
                if (message) report({ phase: 'migrating', message })
              },
            },
          )
          report({ phase: 'recording', message: 'Recording plugin on course…' })
          const record = { plugin, defpath: courseDataPath(plugin), holes }
          await coursesClient(auth, 'record course plugin').recordPlugin(courseId, record)
          report({ phase: 'done', message: 'Migrated into UE5' })
          return { ok: true, plugin, holes, cancelled: false }
        } catch (error) {
          if (signal.aborted) {
            report({ phase: 'cancelled' })
            return { ...notDone, cancelled: true }
          }
          const text = errorMessage(error)
          console.error(`[ue5] migration failed for ${plugin}: ${text.slice(0, 2000)}`)
          report({ phase: 'error', error: text })
          return { ...notDone, error: text }
        }
      },
    ),
  )
}

async function whyNot(
  installDir: string,
  courseId: unknown,
  olderProject: unknown,
  course: OldCourse | undefined,
): Promise<string | undefined> {
  if (typeof olderProject !== 'string' || !olderProject) return 'No older project was chosen.'
  const { plugin, name, mapPackagePath } = course ?? {}
  if (typeof courseId !== 'string' || !isPluginName(plugin) || !isCoursePlugin(plugin, courseId)) {
    return `"${plugin}" belongs to a different course — you can only transfer this same course's plugin.`
  }
  if (typeof name !== 'string' || !isFileNameComponent(name)) {
    return `"${name}" is not the name of a course.`
  }
  // White space would give the editor's script further arguments.
  if (typeof mapPackagePath !== 'string' || !/^\/[^\s"]+$/.test(mapPackagePath)) {
    return `The course's map can't be opened by this name: ${mapPackagePath}`
  }
  if (await findPlugin(installDir, plugin)) {
    return `A plugin named "${plugin}" already exists in this project. Delete that version first if you want to re-transfer it.`
  }
  return undefined
}

/** What a line of the editor's log means to somebody who waits. */
export function migrateProgressText(line: string): string | undefined {
  const progress = /PY_MIGRATE_PROGRESS (.*)/.exec(line)?.[1]?.trim()
  if (progress !== undefined) return progress
  if (line.includes('proc-mesh -> dynamic-mesh')) {
    const count = /Actors=(\d+)/.exec(line)?.[1]
    return count ? `Converting ${count} surfaces to editable meshes…` : 'Converting surfaces…'
  }
  if (!line.includes('Baked ')) return undefined
  const [, done, total] = /Baked (\d+) \/ (\d+)/.exec(line) ?? []
  return done ? `Baking meshes (${done}/${total})…` : 'Baking meshes…'
}
