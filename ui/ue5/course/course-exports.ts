/** Which exports belong to which plugin of a course, and which of them the game has. */
import type { GameTarget, TestInstall } from '../../../bridge/types/game'
import type { CoursePluginVersion, ExportZipEntry } from '../../../bridge/types/ue5'

const isSame = (a: string, b: string) => a.toLowerCase() === b.toLowerCase()

/** The plugin that an export was cooked from, as its file name tells; null when it doesn't. */
export function exportPluginNameOf(fileName: string, courseId: string): string | null {
  const tag = courseId.replaceAll('-', '').slice(0, 8).replace(/\W/g, '\\$&')
  // Behind the plugin's name a repeated export has a number of its own.
  const name = new RegExp(`^(.*_${tag}(?:_v\\d+)?)(?:_\\d+)?$`, 'i')
  return name.exec(fileName.replace(/\.zip$/i, ''))?.[1] ?? null
}

export function groupExports(
  exports: readonly ExportZipEntry[],
  versions: readonly CoursePluginVersion[],
  courseId: string,
) {
  const ofPlugin = new Map<string, ExportZipEntry[]>(versions.map(({ plugin }) => [plugin, []]))
  const others: ExportZipEntry[] = []
  for (const zip of exports) {
    const name = exportPluginNameOf(zip.fileName, courseId)
    const version = name && versions.find(({ plugin }) => isSame(plugin, name))
    if (version) ofPlugin.get(version.plugin)!.push(zip)
    else others.push(zip)
  }
  return { ofPlugin, others }
}

export const testInstallOf = (installs: readonly TestInstall[], courseId: string) =>
  installs.find(install => isSame(install.courseId, courseId)) ?? null

export const testTargetWords = (target: GameTarget | undefined) =>
  target === 'dev-package' ? 'the dev game package' : 'your local game copy'
