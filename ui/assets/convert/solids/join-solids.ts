/** Joins convex solids until few enough are left, each time the two whose air a ball misses least. */
import { ballRoom, convexHull, type Point, type Solid } from './convex-hull'

export type KindOfSolid<Kind> = { kind: Kind; solid: Solid }

type Joined = { solid: Solid; air: number; cost?: number }
type Item<Kind> = KindOfSolid<Kind> & {
  bounds: Bounds
  /** What came of it together with others, so that no pair is tried twice. */
  tried: Map<Item<Kind>, Joined>
  /** The one that it costs least to join it with. */
  partner?: { other: Item<Kind>; joined: Joined }
}
type Bounds = { min: number[]; max: number[] }

const neighbours = 8

/** More would take long to compare, and what is left of them is coarse anyway. */
const mostCompared = 800

/** Of the smaller one. Planks that lie flush become one floor, on which no ball can trip. */
const noAir = 0.01

/**
 * Joined posts are a wall. Along a railing it is hardly in the way, but across the deck it is: where
 * nothing lies over a wall, its air costs this many times as much.
 */
const openAir = 4

/** In metres. What is higher above the middle of a wall is a roof, which lies over any. */
const railingReach = 1

export function joinSolids<Kind>(
  solids: KindOfSolid<Kind>[],
  most: number,
  mostCorners: number,
): KindOfSolid<Kind>[] {
  const join = (parts: Solid[]): Joined => {
    const solid = convexHull(
      parts.flatMap(({ corners }) => corners),
      mostCorners,
    )
    return { solid, air: parts.reduce((air, { volume }) => air - volume, solid.volume) }
  }
  const itemOf = ({ kind, solid }: KindOfSolid<Kind>): Item<Kind> => ({
    kind,
    solid,
    bounds: boundsOf(solid),
    tried: new Map(),
  })
  let items = nearOnesTogether(solids, parts => join(parts).solid).map(itemOf)
  const costOf = ({ solid, air }: Joined, parts: Item<Kind>[]) => {
    const { min, max } = boundsOf(solid)
    const middle = min.map((least, axis) => (least + max[axis]!) / 2) as unknown as Point
    const isCovered = items.some(item => !parts.includes(item) && liesOver(item, middle))
    return isCovered ? air : air * openAir
  }

  const findPartner = (item: Item<Kind>) => {
    const near: { other: Item<Kind>; room: number }[] = []
    for (const other of items) {
      if (other === item || other.kind !== item.kind) continue
      const room = roomRound(item.bounds, other.bounds)
      if (near.length === neighbours && room >= near.at(-1)!.room) continue
      const place = near.findIndex(one => one.room > room)
      near.splice(place < 0 ? near.length : place, 0, { other, room })
      if (near.length > neighbours) near.pop()
    }
    item.partner = undefined
    for (const { other } of near) {
      const joined = item.tried.get(other) ?? join([item.solid, other.solid])
      item.tried.set(other, joined)
      other.tried.set(item, joined)
      const least = item.partner?.joined.cost ?? Infinity
      if (joined.air >= least) continue
      joined.cost ??= costOf(joined, [item, other])
      if (joined.cost < least) item.partner = { other, joined }
    }
  }
  for (const item of items) findPartner(item)
  for (;;) {
    let best = items.find(isFlush)
    if (!best && items.length > most) {
      const leastOf = (item: Item<Kind>) => item.partner?.joined.cost ?? Infinity
      best = items.reduce((a, b) => (leastOf(b) < leastOf(a) ? b : a))
    }
    if (!best?.partner) return items
    const { other, joined } = best.partner
    const gone = [best, other]
    const made = itemOf({ kind: best.kind, solid: joined.solid })
    items = [...items.filter(item => !gone.includes(item)), made]
    findPartner(made)
    for (const item of items) {
      for (const one of gone) item.tried.delete(one)
      if (item.partner && gone.includes(item.partner.other)) findPartner(item)
    }
  }
}

/** Whether some of it is close above the point, or there. */
function liesOver({ solid, bounds: { min, max } }: Item<unknown>, point: Point): boolean {
  const [x, y, z] = point
  if (x < min[0]! || x > max[0]! || y > max[1]! || z < min[2]! || z > max[2]!) return false
  // With all that is below it, as far as it may be a railing.
  const column = solid.corners.flatMap((corner): Point[] => [
    corner,
    [corner[0], corner[1] - railingReach, corner[2]],
  ])
  const volumeOf = (points: Point[]) => convexHull(points, points.length).volume
  return volumeOf([...column, point]) - volumeOf(column) < ballRoom
}

function isFlush({ solid, partner }: Item<unknown>): boolean {
  if (!partner) return false
  const { air } = partner.joined
  const smaller = Math.min(solid.volume, partner.other.solid.volume)
  // The smaller one may lie within the other, and then hides as much air.
  return Math.abs(air) < smaller * noAir || air + smaller < ballRoom
}

/** Gravel, leaves and the like: of very many solids, the small ones are first joined by place. */
function nearOnesTogether<Kind>(
  solids: KindOfSolid<Kind>[],
  join: (parts: Solid[]) => Solid,
): KindOfSolid<Kind>[] {
  if (solids.length <= mostCompared) return solids
  const bySize = solids.toSorted((a, b) => b.solid.volume - a.solid.volume)
  const large = bySize.slice(0, mostCompared / 2)
  const bounds = solids.map(({ solid }) => boundsOf(solid))
  const longest = Math.max(
    ...[0, 1, 2].map(
      axis =>
        bounds.reduce((most, { max }) => Math.max(most, max[axis]!), -Infinity) -
        bounds.reduce((least, { min }) => Math.min(least, min[axis]!), Infinity),
    ),
  )
  const cellsOf = (size: number) => {
    const cells = new Map<string, KindOfSolid<Kind>[]>()
    for (const one of bySize.slice(large.length)) {
      const place = one.solid.corners[0]!.map(value => Math.floor(value / size))
      const key = [one.kind, ...place].join()
      const cell = cells.get(key)
      if (cell) cell.push(one)
      else cells.set(key, [one])
    }
    return cells
  }
  let size = longest / 64
  let cells = cellsOf(size)
  while (cells.size > mostCompared / 2) cells = cellsOf((size *= 1.4))
  const small = [...cells.values()].map(cell => ({
    kind: cell[0]!.kind,
    solid: join(cell.map(({ solid }) => solid)),
  }))
  return [...large, ...small]
}

function boundsOf({ corners }: Solid): Bounds {
  const along = [0, 1, 2].map(axis => corners.map(corner => corner[axis]!))
  return {
    min: along.map(values => Math.min(...values)),
    max: along.map(values => Math.max(...values)),
  }
}

function roomRound(a: Bounds, b: Bounds): number {
  let room = 1
  for (let axis = 0; axis < 3; axis++) {
    room *= Math.max(a.max[axis]!, b.max[axis]!) - Math.min(a.min[axis]!, b.min[axis]!)
  }
  return room
}
