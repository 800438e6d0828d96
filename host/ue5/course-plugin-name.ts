/**
 * Every version of a course is a plugin of the editor project, named
 * `<base>_<start of the course id>`, then `_v2`, `_v3`, … from the second version on.
 */
import { carriesCourseTag, exportPluginOf, versionSuffix } from '../../bridge/course-plugin-tag'
import { isFileNameComponent } from '../files/file-name-component'

export const isCoursePlugin = (name: string, courseId: string): boolean =>
  carriesCourseTag(name, courseId) && isFileNameComponent(name)

export const versionNumberOf = (plugin: string) => Number(versionSuffix.exec(plugin)?.[1] ?? 1)

/** The name of the same plugin's version `n`; the first has no suffix. */
export const withVersion = (plugin: string, n: number) =>
  plugin.replace(versionSuffix, '') + (n >= 2 ? `_v${n}` : '')

/**
 * The editor allows nothing else in a plugin's name, and what passes this leads neither to
 * another folder nor to further arguments of a script.
 */
export const isPluginName = (value: unknown): value is string =>
  typeof value === 'string' && /^\w+$/.test(value)

export const pluginBaseName = (plugin: string) => plugin.replace(/_[0-9a-f]{8}(_v\d+)?$/i, '')

/**
 * What other players have published may call itself by any name, also by that of another course's plugin. Some that
 * are older carry no course's tag.
 */
export function requireNoOtherCourse(plugin: string, courseId: string): void {
  // A plugin that ends like a second export of another one would stand among the exports of that.
  const hasTag = /_[0-9a-f]{8}(_v\d+)?(_\d+)?$/i.test(plugin)
  if (hasTag && !exportPluginOf(plugin, courseId)) {
    throw new Error(`the published version names the plugin of another course: "${plugin}"`)
  }
}

/** The course's map and its data asset, as the editor names them. */
export const courseMapPath = (plugin: string) => `/${plugin}/L_${pluginBaseName(plugin)}`
export const courseDataPath = (plugin: string) => `/${plugin}/DA_${pluginBaseName(plugin)}`
