/** Plugins of the editor project carry the start of their course's id, and so do their exports. */

export const versionSuffix = /_v(\d+)$/i

/** Empty for an id that names no course. */
export function courseTag(courseId: string): string {
  const start = courseId.replaceAll('-', '').slice(0, 8).toLowerCase()
  return start && `_${start}`
}

export function carriesCourseTag(plugin: string, courseId: string): boolean {
  const tag = courseTag(courseId)
  return tag !== '' && plugin.replace(versionSuffix, '').toLowerCase().endsWith(tag)
}

/** The plugin that an export was cooked from, as its file name tells; none of another course. */
export function exportPluginOf(fileName: string, courseId: string): string | undefined {
  const name = fileName.replace(/\.zip$/i, '')
  // A repeated export has a number of its own behind the plugin's name.
  return [name, name.replace(/_\d+$/, '')].find(plugin => carriesCourseTag(plugin, courseId))
}
