/** References to OpenStreetMap elements, such as "way/42". */

import type { OsmElement, OsmMember } from '../../catalogs/osm-element'
import type { OsmRingSource } from '../document/prepared-sources'

const elementTypes: ReadonlySet<string> = new Set(['node', 'way', 'relation'])
const greatestId = '9223372036854775807'

export function isOsmRef(text: unknown): text is string {
  if (typeof text !== 'string') return false
  const id = /^(?:node|way|relation)\/([1-9]\d*)$/.exec(text)?.[1]
  if (!id) return false
  return id.length < greatestId.length || (id.length === greatestId.length && id <= greatestId)
}

/** The element's own reference; one that is given but not valid does not fall back to the id. */
export function elementOsmRef(
  element: Pick<OsmElement, 'type' | 'id' | 'osmRef'>,
): string | undefined {
  const { type, id, osmRef } = element
  if (osmRef !== undefined && osmRef !== null) return isOsmRef(osmRef) ? osmRef : undefined
  // Nearly every element has such an id, and a course asks tens of thousands of times.
  if (Number.isSafeInteger(id) && (id as number) > 0 && elementTypes.has(type))
    return `${type}/${id}`
  const ref = `${type}/${idText(id)}`
  return isOsmRef(ref) ? ref : undefined
}

function idText(id: unknown): string {
  if (typeof id === 'number') return Number.isSafeInteger(id) ? String(id) : ''
  return typeof id === 'string' && /^\d+$/.test(id) ? id.replace(/^0+/, '') : ''
}

/** Where a ring's nodes come from: the whole way, or one member of a relation. */
export function osmRingSourceFor(
  element: Pick<OsmElement, 'type' | 'id' | 'osmRef'>,
  member?: Pick<OsmMember, 'type' | 'ref' | 'role'>,
): OsmRingSource | undefined {
  const elementRef = elementOsmRef(element)
  if (!elementRef) return undefined
  if (!member) {
    if (element.type !== 'way' || !elementRef.startsWith('way/')) return undefined
    return { elementRef, memberRef: elementRef, memberRole: 'whole' }
  }
  const memberRef = elementOsmRef({ type: member.type, id: member.ref })
  const memberRole = member.role
  if (!memberRef?.startsWith('way/')) return undefined
  if (memberRole !== 'outer' && memberRole !== 'inner') return undefined
  return { elementRef, memberRef, memberRole }
}

export function isOsmRingSource(source: unknown): source is OsmRingSource {
  if (typeof source !== 'object' || source === null) return false
  const { elementRef, memberRef, memberRole } = source as Partial<OsmRingSource>
  if (!isOsmRef(elementRef) || !isOsmRef(memberRef) || !memberRef.startsWith('way/')) return false
  if (memberRole === 'whole') return elementRef === memberRef
  return memberRole === 'outer' || memberRole === 'inner'
}
