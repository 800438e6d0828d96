import { isPlainObject } from '../../catalogs/json-value'
import type { OsmElement, OsmMember, OsmTags } from '../../catalogs/osm-element'

/**
 * Copies of the elements in the form that every reader relies on. Map rows are written by
 * anyone, and one odd row must not keep a course from loading.
 */
export function readableElements(elements: unknown): OsmElement[] {
  if (!Array.isArray(elements)) return []
  return elements.filter(isPlainObject).map((row): OsmElement => {
    const { tags, geometry, members, ...element } = row as OsmElement
    return {
      ...element,
      ...(isPlainObject(tags) && { tags: textTags(tags) }),
      ...(Array.isArray(geometry) && { geometry }),
      ...(Array.isArray(members) && { members: members.filter(isPlainObject) as OsmMember[] }),
    }
  })
}

function textTags(tags: OsmTags): OsmTags {
  const values: [string, unknown][] = Object.entries(tags)
  // Merging replaces an element's tags and never changes them, so they need no copy.
  if (values.every(([, value]) => typeof value === 'string')) return tags
  return Object.fromEntries(
    values.flatMap(([key, value]): [string, string][] => {
      if (typeof value === 'string') return [[key, value]]
      return typeof value === 'number' || typeof value === 'boolean' ? [[key, String(value)]] : []
    }),
  )
}
