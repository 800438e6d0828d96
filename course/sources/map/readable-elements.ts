import { isPlainObject } from '../../catalogs/json-value'
import type { OsmElement, OsmMember, OsmTags } from '../../catalogs/osm-element'

/**
 * Copies of the elements in the form that every reader relies on. Map rows are written by
 * anyone, and one odd row must not keep a course from loading.
 */
export function readableElements(elements: unknown): OsmElement[] {
  if (!Array.isArray(elements)) return []
  return elements.filter(isPlainObject).map((row): OsmElement => {
    // A plain copy is made much faster than one that leaves members out, and few are odd.
    const element = { ...row } as OsmElement
    const { tags, geometry, members } = element
    if (isPlainObject(tags)) element.tags = textTags(tags)
    else if (tags !== undefined) delete element.tags
    if (geometry !== undefined && !Array.isArray(geometry)) delete element.geometry
    if (Array.isArray(members)) element.members = members.filter(isPlainObject) as OsmMember[]
    else if (members !== undefined) delete element.members
    return element
  })
}

function textTags(tags: OsmTags): OsmTags {
  // Merging replaces an element's tags and never changes them, so they need no copy.
  if (Object.values(tags).every(value => typeof value === 'string')) return tags
  const entries: [string, unknown][] = Object.entries(tags)
  return Object.fromEntries(
    entries.flatMap(([key, value]): [string, string][] => {
      if (typeof value === 'string') return [[key, value]]
      return typeof value === 'number' || typeof value === 'boolean' ? [[key, String(value)]] : []
    }),
  )
}
