import { basename, join } from 'node:path'
import { exportPluginOf } from '../../../bridge/course-plugin-tag'
import type { ApiAuth } from '../../../bridge/types/sync'
import type { PublishResult } from '../../../bridge/types/ue5'
import { readCourseDefinition } from '../../course-package/course-definition'
import { errorMessage } from '../../error-message'
import type { HostContext } from '../../host-context'
import { findPlugin } from '../course-plugins'
import { detectConfiguredEngine } from '../engine-detection'
import { refuseInUse } from '../files-in-use'
import { type PublishOptions, publishCourseExport } from './publish-course'

/** Two publishes may run at once: one of the player's, one of a re-cook. */
export const publishWorkFolder = ({ userDataFolder }: Pick<HostContext, 'userDataFolder'>) =>
  join(userDataFolder, 'publish')

/**
 * Publishes a zip that the player chose, with the plugin's source when it is on this machine.
 * What it reads is added to the job's files.
 */
export async function publishExport(
  host: HostContext,
  auth: ApiAuth,
  zipPath: unknown,
  files: string[],
  options: Pick<PublishOptions, 'signal' | 'onProgress' | 'expectedCourseId'>,
): Promise<PublishResult> {
  if (typeof zipPath !== 'string' || zipPath === '') throw new Error('No export was chosen.')
  refuseInUse(host, [zipPath])
  files.push(zipPath)
  const sourcePluginDir = await findSource(host, zipPath).catch(error => {
    console.warn(`[publish] could not resolve plugin source dir: ${errorMessage(error)}`)
    return undefined
  })
  if (sourcePluginDir) files.push(basename(sourcePluginDir))
  return publishCourseExport(auth, {
    zipPath,
    workFolder: publishWorkFolder(host),
    engineVersion: (await detectConfiguredEngine(host)).version ?? undefined,
    sourcePluginDir,
    ...options,
  })
}

/** None when the plugin that the zip was cooked from isn't on this machine. */
async function findSource(host: HostContext, zipPath: string): Promise<string | undefined> {
  const definition = await readCourseDefinition(zipPath)
  if (!definition) throw new Error('the export has no readable course_definition.json')
  const fileName = zipPath.replace(/^.*[/\\]/s, '')
  const plugin = definition.courseId && exportPluginOf(fileName, definition.courseId)
  const { installDir } = await host.settings.getSettings()
  return findPlugin(installDir, plugin)
}
