/** Which exports belong to which plugin of a course, and which of them the game has. */
import { exportPluginOf } from '../../../bridge/course-plugin-tag'
import type { GameTarget, TestInstall } from '../../../bridge/types/game'
import type { CoursePluginVersion, ExportZipEntry } from '../../../bridge/types/ue5'

const isSame = (a: string, b: string) => a.toLowerCase() === b.toLowerCase()

export function isCookedFrom({ fileName }: ExportZipEntry, plugin: string, projectId: string) {
  const name = exportPluginOf(fileName, projectId)
  return name !== undefined && isSame(name, plugin)
}

export function groupExports(
  exports: readonly ExportZipEntry[],
  versions: readonly CoursePluginVersion[],
  projectId: string,
) {
  const ofPlugin = new Map<string, ExportZipEntry[]>(versions.map(({ plugin }) => [plugin, []]))
  const others: ExportZipEntry[] = []
  for (const zip of exports) {
    const version = versions.find(({ plugin }) => isCookedFrom(zip, plugin, projectId))
    if (version) ofPlugin.get(version.plugin)!.push(zip)
    else others.push(zip)
  }
  return { ofPlugin, others }
}

export const testInstallOf = (installs: readonly TestInstall[], projectId: string) =>
  installs.find(install => isSame(install.courseId, projectId)) ?? null

export const testTargetWords = (target: GameTarget | undefined) =>
  target === 'dev-package' ? 'the dev game package' : 'your local game copy'
