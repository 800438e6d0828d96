import type { OsmElement, OsmMember, OsmPosition } from '../../catalogs/osm-element'

/** One way of a ring, in the ring's direction, and the place it begins at. */
type Part = { member: OsmMember; line: OsmPosition[]; from: string }

/**
 * The members of a relation, with one for each ring. Mappers draw long outlines in several ways, in
 * any order and direction. Ways that lead nowhere, as at the end of a map extract, stay as they are.
 */
export function ringMembers({ type, members = [] }: OsmElement): OsmMember[] {
  if (type !== 'relation') return []
  const joined = new Map<OsmMember, OsmMember | undefined>()
  for (const role of ['outer', 'inner']) {
    for (const parts of findRings(members.filter(each => each.role === role && isOpen(each)))) {
      const geometry = parts.flatMap(({ line }, index) => (index === 0 ? line : line.slice(1)))
      const [first, ...others] = parts.map(({ member }) => member)
      // Without a `ref`: its nodes are those of no single way.
      joined.set(first!, { type: 'way', role, geometry })
      for (const member of others) joined.set(member, undefined)
    }
  }
  return members.flatMap(member => (joined.has(member) ? (joined.get(member) ?? []) : member))
}

function isOpen({ geometry }: OsmMember): boolean {
  if (!Array.isArray(geometry) || geometry.length < 2) return false
  const isWhole = geometry.every(
    place => Number.isFinite(place?.lon) && Number.isFinite(place?.lat),
  )
  return isWhole && placeOf(geometry[0]!) !== placeOf(geometry.at(-1)!)
}

const placeOf = ({ lon, lat }: OsmPosition) => `${lon},${lat}`

function findRings(members: readonly OsmMember[]): Part[][] {
  const endsOf = ({ geometry }: OsmMember) => [geometry![0]!, geometry!.at(-1)!].map(placeOf)
  /** The ways that end at a place and have not been followed yet. */
  const waysAt = new Map<string, Set<OsmMember>>()
  for (const member of members) {
    for (const end of endsOf(member)) waysAt.set(end, (waysAt.get(end) ?? new Set()).add(member))
  }
  const rings: Part[][] = []
  for (const { geometry } of members) {
    let at = placeOf(geometry![0]!)
    const followed: Part[] = []
    while (true) {
      const [member] = waysAt.get(at)!
      if (!member) {
        const deadEnd = followed.pop()
        if (!deadEnd) break
        at = deadEnd.from
        continue
      }
      for (const end of endsOf(member)) waysAt.get(end)!.delete(member)
      const isForward = placeOf(member.geometry![0]!) === at
      const line = isForward ? member.geometry! : member.geometry!.toReversed()
      followed.push({ member, line, from: at })
      at = placeOf(line.at(-1)!)
      // Rings may touch: what has come back to an earlier place is one of its own.
      const start = followed.findIndex(({ from }) => from === at)
      if (start >= 0) rings.push(followed.splice(start))
    }
  }
  return rings
}
