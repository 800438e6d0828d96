import { join } from 'node:path'
import type { RecookOutcome } from '../../../bridge/types/ue5'
import { pluginHasFiles, pluginsFolder } from '../course-plugins'
import { editorContext } from '../editor-jobs'
import { exportCourse } from '../export/export-course'
import { publishCourseExport } from '../export/publish-course'
import { publishWorkFolder } from '../export/publish-export'
import { type PendingRebuild, removePendingRebuild } from './pending-rebuilds'
import { failedOutcome, type Rebuild } from './rebuild'

/** Cooks a reviewed plugin and publishes it as a new version; on failure it stays prepared. */
export async function publishPreparedRebuild(
  rebuild: Rebuild,
  pending: PendingRebuild,
): Promise<RecookOutcome> {
  const { host, auth, candidate, signal, report } = rebuild
  const { courseId, courseTitle } = candidate
  const { plugin } = pending
  try {
    const { installDir } = await host.settings.getSettings()
    if (!(await pluginHasFiles(installDir, plugin))) {
      throw new Error(`prepared plugin folder missing: ${plugin} — re-run the rebuild`)
    }
    report(`cooking (${plugin})`)
    const editor = await editorContext(host, 'PlotwrightRecook')
    const { zipPath } = await exportCourse(host, editor, plugin, { signal, onLine: report })
    rebuild.files.push(zipPath)
    report('publishing new version')
    await publishCourseExport(auth, {
      zipPath,
      workFolder: publishWorkFolder(host),
      signal,
      expectedCourseId: courseId,
      sourcePluginDir: join(pluginsFolder(installDir), plugin),
      engineVersion: pending.targetEngine,
      autoMigrated: true,
      migratedFromEngineVersion: pending.fromEngineVersion ?? undefined,
      migratedFromVersionId: pending.fromVersionId,
    })
    await removePendingRebuild(host, courseId)
    const rescued = pending.method === 'pak'
    return { courseId, courseTitle, ok: true, plugin, newVersion: true, rescued }
  } catch (error) {
    return { ...failedOutcome(rebuild, error), plugin }
  }
}
