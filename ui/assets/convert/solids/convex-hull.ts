/** Makes convex solids of few corners, which is all that the ball can meet in the game. */

export type Point = readonly [number, number, number]

export type Solid = { corners: Point[]; volume: number }

/** In metres. What is no further from a side lies on it. */
export const onSide = 0.0001

/** In metres. Sheets are made so thick, since a solid needs some room. */
export const thinnest = 0.005

/** In cubic metres. No ball finds room in less air. */
export const ballRoom = 0.00004

type Side = {
  corners: [Point, Point, Point]
  normal: Point
  /** Points in front of it, and the one furthest out. */
  outside: Point[]
  farthest: Point | null
  distance: number
}

export const minus = (a: Point, b: Point): Point => [a[0] - b[0], a[1] - b[1], a[2] - b[2]]
export const dot = (a: Point, b: Point) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
export const cross = (a: Point, b: Point): Point => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
]
export const lengthOf = (a: Point) => Math.sqrt(dot(a, a))
export const unit = (a: Point): Point => {
  const length = lengthOf(a) || 1
  return [a[0] / length, a[1] / length, a[2] / length]
}

/**
 * The least convex solid round the points. The corner that stands out most is added first, so a
 * solid that needs more corners than it may have loses the least.
 */
export function convexHull(points: Point[], mostCorners: number): Solid {
  const farthestBy = (distanceOf: (point: Point) => number) => {
    let [farthest, distance] = [points[0]!, 0]
    for (const point of points) {
      const own = distanceOf(point)
      if (own > distance) [farthest, distance] = [point, own]
    }
    return { farthest, distance }
  }
  const thickened = (way: Point) => {
    const [x, y, z] = way.map(value => value * thinnest) as [number, number, number]
    const both = points.flatMap((point): Point[] => [
      [point[0] + x, point[1] + y, point[2] + z],
      [point[0] - x, point[1] - y, point[2] - z],
    ])
    return convexHull(both, mostCorners)
  }

  const a = farthestBy(point => lengthOf(minus(point, points[0]!))).farthest
  const { farthest: b, distance: length } = farthestBy(point => lengthOf(minus(point, a)))
  if (length < thinnest) return thickened([1, 0, 0])
  const along = unit(minus(b, a))
  const { farthest: c, distance: width } = farthestBy(point =>
    lengthOf(cross(along, minus(point, a))),
  )
  if (width < thinnest) {
    return thickened(unit(cross(along, Math.abs(along[1]) < 0.7 ? [0, 1, 0] : [1, 0, 0])))
  }
  const up = unit(cross(along, minus(c, a)))
  const { farthest: d, distance: height } = farthestBy(point => Math.abs(dot(up, minus(point, a))))
  if (height < thinnest) return thickened(up)

  const [e, f] = dot(up, minus(d, a)) < 0 ? [b, c] : [c, b]
  let sides = [sideOf(a, e, f), sideOf(a, d, e), sideOf(e, d, f), sideOf(f, d, a)]
  handOut(points, sides)
  for (let corners = 4; corners < mostCorners; corners++) {
    let most = sides[0]!
    for (const side of sides) if (side.distance > most.distance) most = side
    const { farthest } = most
    if (!farthest) break
    const seen: Side[] = []
    const kept: Side[] = []
    for (const side of sides) (heightOver(side, farthest) > onSide ? seen : kept).push(side)
    const added = rimOf(seen).map(([from, to]) => sideOf(from, to, farthest))
    for (const { outside } of seen) handOut(outside, added)
    sides = [...kept, ...added]
  }
  return {
    corners: [...new Set(sides.flatMap(side => side.corners))],
    volume: sides.reduce((sum, side) => sum + volumeUnder(side.corners, a), 0),
  }
}

/** Of the room between a triangle and a point behind it. */
export const volumeUnder = ([a, b, c]: readonly [Point, Point, Point], from: Point) =>
  dot(cross(minus(a, from), minus(b, from)), minus(c, from)) / 6

const sideOf = (a: Point, b: Point, c: Point): Side => ({
  corners: [a, b, c],
  normal: unit(cross(minus(b, a), minus(c, a))),
  outside: [],
  farthest: null,
  distance: 0,
})

const heightOver = ({ normal, corners }: Side, point: Point) =>
  dot(normal, minus(point, corners[0]))

/** Each point goes to the side that it stands out from most; those inside are forgotten. */
function handOut(points: Point[], sides: Side[]) {
  for (const point of points) {
    let [owner, most]: [Side | undefined, number] = [undefined, onSide]
    for (const side of sides) {
      const height = heightOver(side, point)
      if (height > most) [owner, most] = [side, height]
    }
    if (!owner) continue
    owner.outside.push(point)
    if (most > owner.distance) [owner.farthest, owner.distance] = [point, most]
  }
}

/** The edges that only one of the sides has. */
function rimOf(sides: Side[]): [Point, Point][] {
  const rim: [Point, Point][] = []
  for (const { corners } of sides) {
    for (let at = 0; at < 3; at++) {
      const [from, to] = [corners[at]!, corners[(at + 1) % 3]!]
      const twin = rim.findIndex(edge => edge[0] === to && edge[1] === from)
      if (twin < 0) rim.push([from, to])
      else rim.splice(twin, 1)
    }
  }
  return rim
}
