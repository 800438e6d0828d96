/**
 * Every version of a course is a plugin of the editor project, named
 * `<base>_<start of the course id>`, then `_v2`, `_v3`, … from the second version on.
 */
import { isFileNameComponent } from '../files/file-name-component'

const versionSuffix = /_v(\d+)$/i

/** Empty for an id that names no course. */
export function courseTag(courseId: string): string {
  const start = courseId.replaceAll('-', '').slice(0, 8).toLowerCase()
  return start && `_${start}`
}

export function isCoursePlugin(name: string, courseId: string): boolean {
  const tag = courseTag(courseId)
  const lower = name.toLowerCase()
  const tagged = lower.endsWith(tag) || lower.replace(versionSuffix, '').endsWith(tag)
  return tag !== '' && tagged && isFileNameComponent(name)
}

export const versionNumberOf = (plugin: string) => Number(versionSuffix.exec(plugin)?.[1] ?? 1)

/** The course's map, as the editor names it. */
export function courseMapPath(plugin: string): string {
  return `/${plugin}/L_${plugin.replace(/_[0-9a-f]{8}(_v\d+)?$/i, '')}`
}

/** The plugin that an export zip was cooked from; none when it is not the course's. */
export function exportPluginOf(fileName: string, courseId: string): string | undefined {
  const name = fileName.replace(/\.zip$/i, '')
  // A repeated export has a number of its own behind the plugin's name.
  return [name, name.replace(/_\d+$/, '')].find(plugin => isCoursePlugin(plugin, courseId))
}
