/**
 * Cuts the shores of lakes, rivers and their islands into runs of one look each, every
 * run walked with the water on its left.
 */
import { openRing, ringSignedArea, shareAlongSegment } from '../../geometry/canvas-geometry'
import type { Line, Point, Ring } from '../../geometry/point'
import type {
  WaterBankType,
  WaterEdgeType,
  WaterRecord,
  WaterStretch,
} from '../document/prepared-sources'

export type WaterRim = 'grass' | 'wall' | 'lined' | 'sand' | 'natural'

interface WaterEdgeProfile {
  rim: WaterRim
  bank: WaterBankType
  rock: 0 | 1
  reed: 0 | 1
  wall?: 'masonry'
}

export interface WaterEdgeRun {
  rim: WaterRim
  bank: WaterBankType
  onCourse: boolean
  points: Line
  /** One value per point, on shores where rocks and reeds can stand. */
  rock?: number[]
  reed?: number[]
  wall?: 'masonry'
}

type WaterBank = { edge: WaterEdgeType; bank?: WaterBankType }

const rims = new Map<WaterEdgeType, Pick<WaterEdgeProfile, 'rim' | 'rock' | 'reed'>>([
  ['longGrass', { rim: 'grass', rock: 0, reed: 0 }],
  ['wall', { rim: 'wall', rock: 0, reed: 0 }],
  ['lined', { rim: 'lined', rock: 0, reed: 0 }],
  ['sand', { rim: 'sand', rock: 0, reed: 0 }],
  ['rocks', { rim: 'natural', rock: 1, reed: 0 }],
  ['reeds', { rim: 'natural', rock: 0, reed: 1 }],
  ['turf', { rim: 'natural', rock: 0, reed: 0 }],
])

function edgeProfileOf({
  edgeType,
  bankType,
  wallMaterial,
}: Pick<WaterRecord, 'edgeType' | 'bankType' | 'wallMaterial'>): WaterEdgeProfile | undefined {
  const rim = edgeType && rims.get(edgeType)
  if (!rim) return undefined
  return {
    ...rim,
    bank: bankType ?? (edgeType === 'longGrass' ? 'fescue' : 'mown'),
    ...(edgeType === 'wall' && wallMaterial && { wall: wallMaterial }),
  }
}

/**
 * The bank that governs the shore at a point. Lines have two banks per node, the left one
 * first; `rightIsSecond` tells whether sides are told apart as on a map with north up.
 */
export function nearestBankOf(
  stretches: readonly WaterStretch[],
  point: Readonly<Point>,
  rightIsSecond: boolean,
): WaterBank | null {
  const [x, y] = point
  if (stretches.length < 2 || stretches.every(({ banks }) => banks.length < 2)) {
    return nearestPlace(stretches, point)?.banks[0] ?? null
  }
  // Plain loop and numbers: every node of a shore is held against every one of its stretches.
  let nearest = 1
  let least = Number.POSITIVE_INFINITY
  let t = 0
  let cross = 0
  for (let index = 1; index < stretches.length; index++) {
    const a = stretches[index - 1]!.at
    const b = stretches[index]!.at
    const dx = b[0] - a[0]
    const dy = b[1] - a[1]
    const clamped = shareAlongSegment(point, a, b)
    const distance = (a[0] + dx * clamped - x) ** 2 + (a[1] + dy * clamped - y) ** 2
    if (!(distance < least)) continue
    nearest = index
    least = distance
    t = clamped
    cross = dx * (y - a[1]) - dy * (x - a[0])
  }
  const start = stretches[nearest - 1]!
  const end = stretches[nearest]!
  const side = cross > 0 === rightIsSecond ? 1 : 0
  const [near, far] = t < 0.5 ? [start, end] : [end, start]
  return near.banks[side] ?? far.banks[side] ?? null
}

/** The first of those that lie equally near. */
export function nearestPlace<Place extends { at: Point }>(
  places: readonly Place[],
  [x, y]: Readonly<Point>,
): Place | undefined {
  let nearest: Place | undefined
  let least = Number.POSITIVE_INFINITY
  for (const place of places) {
    const distance = (place.at[0] - x) ** 2 + (place.at[1] - y) ** 2
    if (distance < least || nearest === undefined) {
      nearest = place
      least = distance
    }
  }
  return nearest
}

export function waterEdgeRuns(
  waterRings: readonly Ring[],
  islandRings: readonly Ring[],
  recordOf: (ring: Ring) => WaterRecord | null | undefined,
  onCourse: (ring: Ring) => boolean = () => true,
): WaterEdgeRun[] {
  const runsOf = (ring: Ring, isIsland: boolean): WaterEdgeRun[] => {
    const record = recordOf(ring)
    if (!record || ring.length < 3) return []
    const nodes = orientedNodes(ring, isIsland)
    if (nodes.length < 3) return []
    const played = onCourse(ring)
    return cutByProfile(nodes, profilesOf(nodes, record)).map(({ profile, points }) =>
      runOf(profile, points, played),
    )
  }
  return [
    ...waterRings.flatMap(ring => runsOf(ring, false)),
    ...islandRings.flatMap(ring => runsOf(ring, true)),
  ]
}

/** The ring's nodes, once each, in the order that keeps the water on the left. */
function orientedNodes(ring: Ring, isIsland: boolean): Line {
  const nodes = openRing(ring)
  return ringSignedArea(nodes) < 0 === !isIsland ? nodes : nodes.reverse()
}

function profilesOf(nodes: Line, record: WaterRecord): (WaterEdgeProfile | undefined)[] {
  const base = edgeProfileOf(record)
  const { stretches, bankType, wallMaterial } = record
  if (!stretches) return nodes.map(() => base)
  return nodes.map(node => {
    const bank = nearestBankOf(stretches, node, true)
    if (!bank) return base
    return edgeProfileOf({ edgeType: bank.edge, bankType: bank.bank ?? bankType, wallMaterial })
  })
}

function profileKey(profile: WaterEdgeProfile | undefined): string {
  if (!profile) return ''
  const { rim, bank, rock, reed, wall = '' } = profile
  return `${rim}/${bank}/${rock}/${reed}/${wall}`
}

/** Neighbouring runs share the node between them; a shore without a profile stays a gap. */
function cutByProfile(nodes: Line, profiles: (WaterEdgeProfile | undefined)[]) {
  const keys = profiles.map(profileKey)
  const count = nodes.length
  const start = keys.findIndex((key, index) => key !== keys[(index + count - 1) % count])
  const runs: { profile: WaterEdgeProfile; points: Line }[] = []
  if (start < 0) {
    const profile = profiles[0]
    if (profile) runs.push({ profile, points: [...nodes, nodes[0]!] })
    return runs
  }
  let from = 0
  for (let step = 1; step <= count; step++) {
    const isSame = step < count && keys[(start + step) % count] === keys[(start + from) % count]
    if (isSame) continue
    const profile = profiles[(start + from) % count]
    const points: Line = []
    for (let index = from; index <= step; index++) points.push(nodes[(start + index) % count]!)
    if (profile) runs.push({ profile, points })
    from = step
  }
  return runs
}

function runOf(profile: WaterEdgeProfile, points: Line, onCourse: boolean): WaterEdgeRun {
  const { rim, bank, rock, reed, wall } = profile
  return {
    rim,
    bank,
    onCourse,
    points: points.map(([x, y]) => [x, y]),
    ...((rim === 'natural' || rim === 'sand') && {
      rock: points.map(() => rock),
      reed: points.map(() => reed),
    }),
    ...(wall && { wall }),
  }
}
