/** Joins convex solids until few enough are left, each time the two that take in the least air. */
import { ballRoom, convexHull, type Solid } from './convex-hull'

export type KindOfSolid<Kind> = { kind: Kind; solid: Solid }

type Joined = { solid: Solid; air: number }
type Item<Kind> = KindOfSolid<Kind> & {
  bounds: Bounds
  /** What came of it together with others, so that no pair is tried twice. */
  tried: Map<Item<Kind>, Joined>
  /** The one that it takes in the least air with. */
  partner?: { other: Item<Kind>; joined: Joined }
}
type Bounds = { min: number[]; max: number[] }

const neighbours = 8

/** More would take long to compare, and what is left of them is coarse anyway. */
const mostCompared = 800

/** Of the smaller one. Planks that lie flush become one floor, on which no ball can trip. */
const noAir = 0.01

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
      if (joined.air < (item.partner?.joined.air ?? Infinity)) item.partner = { other, joined }
    }
  }
  for (const item of items) findPartner(item)
  for (;;) {
    let best = items.find(isFlush)
    if (!best && items.length > most) {
      const airOf = (item: Item<Kind>) => item.partner?.joined.air ?? Infinity
      best = items.reduce((a, b) => (airOf(b) < airOf(a) ? b : a))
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
