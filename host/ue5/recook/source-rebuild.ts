/** Prepares a course for a newer engine from the source that was archived with its version. */
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { RecookOutcome } from '../../../bridge/types/ue5'
import { nextVersionName, pluginHasFiles, pluginsFolder } from '../course-plugins'
import { editorContext, runEditorJob } from '../editor-jobs'
import { extractPluginArchive, withArchivedSource } from '../plugin-source'
import { withPluginUnfinished } from '../unfinished-plugins'
import { withPluginParked } from './parked-plugins'
import { savePendingRebuild } from './pending-rebuilds'
import { failedOutcome, type Rebuild } from './rebuild'

export async function prepareSourceRebuild(rebuild: Rebuild): Promise<RecookOutcome> {
  const { host, auth, candidate, target, signal, report } = rebuild
  const { courseId, courseTitle, versionId } = candidate
  const { installDir: project } = await host.settings.getSettings()
  /** What this run has made, and may therefore delete. */
  let made: string | undefined
  try {
    report('downloading plugin source')
    const source = { projectFolder: project, courseId, versionId, what: 'source download', signal }
    return await withArchivedSource(host, auth, source, async archive => {
      const { plugin } = archive
      const extract = () => {
        report('extracting into Plotwright project')
        const refusal = `plugin folder ${plugin} unexpectedly present — aborting extract`
        return extractPluginArchive(archive, project, refusal)
      }
      const asNewVersion = await pluginHasFiles(project, plugin)
      const name = asNewVersion ? await nextVersionName(project, courseId, plugin) : plugin
      await withPluginUnfinished(host, project, name, async () => {
        if (asNewVersion) {
          report(`local plugin present — re-cooking as new version ${name}`)
          const editor = await editorContext(host, 'PlotwrightRecook')
          await withPluginParked(host, project, plugin, async () => {
            await extract()
            signal.throwIfAborted()
            report(`duplicating into ${name}`)
            made = name
            await runEditorJob(host, 'duplicate', editor, [plugin, name], {
              signal,
              onLine: report,
            })
          })
        } else {
          await extract()
          made = name
        }
        if (!(await pluginHasFiles(project, name))) {
          throw new Error(`the editor reported success, but there is no plugin ${name}`)
        }
        await savePendingRebuild(host, {
          courseId,
          courseTitle,
          plugin: name,
          method: 'source',
          fromVersionId: versionId,
          fromEngineVersion: candidate.engineVersion,
          targetEngine: target.version,
          preparedAt: new Date().toISOString(),
        })
      })
      report(`prepared ${name} — review it in the editor, then publish`)
      return { courseId, courseTitle, ok: true, plugin: name, prepared: true, asNewVersion }
    })
  } catch (error) {
    if (made) {
      const folder = join(pluginsFolder(project), made)
      await rm(folder, { recursive: true, force: true }).catch(() => {})
    }
    return failedOutcome(rebuild, error)
  }
}
