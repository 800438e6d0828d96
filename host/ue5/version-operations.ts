import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { Ue5ProgressEvent } from '../../bridge/types/ue5'
import type { HandlerTable } from '../handlers'
import type { HostContext } from '../host-context'
import { isPluginName } from './course-plugin-name'
import {
  findPlugin,
  listPluginVersions,
  nextVersionName,
  pluginHasFiles,
  pluginsFolder,
} from './course-plugins'
import { editorContext, runEditorJob } from './editor-jobs'
import { installPluginSource, withArchivedSource } from './plugin-source'
import { withPluginUnfinished } from './unfinished-plugins'

/** Making further versions of a course on this machine: copies, and published ones back. */
export function registerVersions(handlers: HandlerTable, host: HostContext): void {
  handlers.handle('duplicateCourseVersion', async (caller, courseId, plugin) => {
    const { installDir: project } = await host.settings.getSettings()
    const target = await planDuplicate(project, courseId, plugin)
    const about = { kind: 'duplicate', courseId, subject: plugin, files: [plugin, target] } as const
    return host.jobs.run(caller, about, async (signal, page) => {
      const onLine = (logLine: string) => {
        if (!/PY_DUPLICATE|AdvancedCopy|Error:/.test(logLine)) return
        const event: Ue5ProgressEvent = { phase: 'importing', logLine }
        page.send('ue5Progress', event)
      }
      const editor = await editorContext(host)
      await withPluginUnfinished(host, project, target, async () => {
        try {
          await runEditorJob(host, 'duplicate', editor, [plugin, target], { signal, onLine })
        } catch (error) {
          // Half a version would be listed like any other.
          const folder = join(pluginsFolder(project), target)
          // The editor that was ended may hold its files for a moment.
          await rm(folder, { recursive: true, force: true, maxRetries: 5 }).catch(() => {})
          throw error
        }
      })
      if (!(await findPlugin(project, target))) {
        throw new Error(
          `Duplicate finished but the new plugin (${target}) wasn't created. See the UE5 log.`,
        )
      }
      return { versions: await listPluginVersions(project, courseId) }
    })
  })

  handlers.handle('restoreCourseSource', async (caller, auth, courseId, versionId) =>
    host.jobs.run(caller, { kind: 'restore', courseId }, async signal => {
      const { installDir: project } = await host.settings.getSettings()
      const source = { projectFolder: project, courseId, versionId, signal }
      await withArchivedSource(host, auth, source, async archive => {
        const { plugin } = archive
        if (await pluginHasFiles(project, plugin)) {
          throw new Error(`Plugin "${plugin}" is already present locally — nothing to restore.`)
        }
        await installPluginSource(archive, project)
      })
      return { versions: await listPluginVersions(project, courseId) }
    }),
  )
}

/** The name of the copy: one after the highest version there is. */
async function planDuplicate(project: string, courseId: string, plugin: string): Promise<string> {
  const versions =
    typeof courseId === 'string' && isPluginName(plugin)
      ? await listPluginVersions(project, courseId)
      : []
  if (!versions.some(version => version.plugin.toLowerCase() === plugin.toLowerCase())) {
    throw new Error('That version is no longer on disk.')
  }
  return nextVersionName(project, courseId, plugin)
}
