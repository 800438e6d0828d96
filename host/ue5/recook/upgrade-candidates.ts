import type { ApiAuth } from '../../../bridge/types/sync'
import type { RecookCandidate } from '../../../bridge/types/ue5'
import type { UpgradeCandidate } from '../../../server/types/courses'
import type { HostContext } from '../../host-context'
import { coursesClient } from '../../network/courses-client'
import { basePluginIn, coursePluginsIn } from '../course-plugins'
import {
  type EditorProject,
  isSameGeneration,
  legacyProject,
  targetProject,
} from './editor-projects'

/** The published courses, with what this machine has of each. */
export async function listUpgradeCandidates(
  host: HostContext,
  auth: ApiAuth,
  targetEngine: string,
): Promise<RecookCandidate[]> {
  const courses = coursesClient(auth, 'list upgrade candidates')
  const { items = [] } = await courses.listUpgradeCandidates(targetEngine)
  const home = await targetProject(host).catch(() => undefined)
  const legacy = await legacyProject(await host.settings.getSettings(), targetEngine).catch(
    () => undefined,
  )
  return Promise.all(items.map(item => describe(item, targetEngine, home, legacy)))
}

async function describe(
  item: UpgradeCandidate,
  targetEngine: string,
  home: EditorProject | undefined,
  legacy: EditorProject | undefined,
): Promise<RecookCandidate> {
  const { courseId, courseTitle, versionId, versionNumber, engineVersion = null } = item
  const hasSource = item.hasSourceArchive === true
  const upToDate = isSameGeneration(engineVersion, targetEngine)
  const project = upToDate ? home : legacy
  const plugin = hasSource && project && (await basePluginIn(project.installDir, courseId))
  return {
    courseId,
    courseTitle,
    versionId,
    versionNumber,
    engineVersion,
    upToDate,
    canAutoUpgrade: hasSource,
    canPakRebuild: !hasSource,
    hasLocalPlugin: home ? (await coursePluginsIn(home.installDir, courseId)).length > 0 : false,
    ...(plugin && { downloadedSource: sourceIn(project, plugin, true) }),
  }
}

export const sourceIn = (
  { installDir, engineVersion, legacy }: EditorProject,
  plugin: string,
  alreadyPresent: boolean,
) => ({ plugin, installDir, engineVersion, legacy, alreadyPresent })
