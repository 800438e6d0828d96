/** Smooth lines, bands along them, and outlines that meet node by node, in metres. */
import { catmullRomControls, sampleBezierPath } from '../../course/geometry/bezier'
import { openRing, pointSegmentDistance } from '../../course/geometry/canvas-geometry'
import { lineLength, nodeDistances } from '../../course/geometry/line-distance'
import type { Line, Point, Ring } from '../../course/geometry/point'
import type { Polygon } from '../../course/geometry/polygon-operations'

export function curveThrough(points: Line, steps = 12): Line {
  if (points.length < 3) return points
  return [...sampleBezierPath(points, catmullRomControls(points, false), steps), points.at(-1)!]
}

export function ringThrough(points: Ring, steps = 6): Ring {
  return sampleBezierPath(points, catmullRomControls(points, true), steps)
}

/** A node about every so many metres, and the way the line runs there. */
export function pacesOf(
  line: Line,
  metres: number,
): { at: Point; along: number; heading: Point }[] {
  const length = lineLength(line)
  const count = Math.max(1, Math.round(length / metres))
  return Array.from({ length: count + 1 }, (_, index) => {
    const along = (length * index) / count
    const { at, heading } = placeOn(line, along)
    return { at, along, heading }
  })
}

/** Beyond its ends the line is taken to run straight on. */
export function placeOn(line: Line, along: number): { at: Point; heading: Point } {
  const distances = nodeDistances(line)
  const found = distances.findIndex((distance, index) => index > 0 && distance >= along)
  const next = found < 0 ? line.length - 1 : found
  const [[x1, y1], [x2, y2]] = [line[next - 1]!, line[next]!]
  const length = distances[next]! - distances[next - 1]!
  const heading: Point = [(x2 - x1) / length, (y2 - y1) / length]
  const rest = along - distances[next - 1]!
  return { at: [x1 + heading[0] * rest, y1 + heading[1] * rest], heading }
}

/** Runs beside the line, to the right of who walks it. */
export function lineBeside(line: Line, metres: number, pace: number): Line {
  return pacesOf(line, pace).map(({ at, heading }) => beside(at, heading, metres))
}

export const beside = ([x, y]: Point, [dx, dy]: Point, metres: number): Point => [
  x - dy * metres,
  y + dx * metres,
]

/** A band with round ends, as wide at every place as the given function says. */
export function bandAlong(line: Line, halfWidthAt: (along: number) => number, pace = 12): Ring {
  const paces = pacesOf(line, pace)
  const side = (sign: 1 | -1) =>
    paces.map(({ at, along, heading }) => beside(at, heading, sign * halfWidthAt(along)))
  const cap = ({ at: [x, y], along, heading }: (typeof paces)[number], isEnd: boolean) => {
    const turn = Math.atan2(heading[1], heading[0]) + (isEnd ? Math.PI / 2 : -Math.PI / 2)
    const reach = halfWidthAt(along)
    return [1, 2, 3, 4].map((step): Point => {
      const angle = turn - (step * Math.PI) / 5
      return [x + Math.cos(angle) * reach, y + Math.sin(angle) * reach]
    })
  }
  return [...side(1), ...cap(paces.at(-1)!, true), ...side(-1).reverse(), ...cap(paces[0]!, false)]
}

/** Where the first line crosses the second: how far along the first, in order. */
export function crossingsOf(a: Line, b: Line): number[] {
  const found: number[] = []
  const distances = nodeDistances(a)
  for (let i = 1; i < a.length; i++) {
    const [ax, ay] = a[i - 1]!
    const [adx, ady] = [a[i]![0] - ax, a[i]![1] - ay]
    if (!isNearLine([ax + adx / 2, ay + ady / 2], b, Math.hypot(adx, ady))) continue
    for (let j = 1; j < b.length; j++) {
      const [bx, by] = b[j - 1]!
      const [bdx, bdy] = [b[j]![0] - bx, b[j]![1] - by]
      const cross = adx * bdy - ady * bdx
      if (cross === 0) continue
      const t = ((bx - ax) * bdy - (by - ay) * bdx) / cross
      const u = ((bx - ax) * ady - (by - ay) * adx) / cross
      if (t < 0 || t >= 1 || u < 0 || u >= 1) continue
      found.push(distances[i - 1]! + t * (distances[i]! - distances[i - 1]!))
    }
  }
  return found.sort((one, other) => one - other)
}

export function isNearLine(point: Point, line: Line, metres: number): boolean {
  const [x, y] = point
  for (let index = 1; index < line.length; index++) {
    const a = line[index - 1]!
    const b = line[index]!
    // Most of a long line is far away, which is told without measuring.
    if ((x < a[0] - metres && x < b[0] - metres) || (x > a[0] + metres && x > b[0] + metres))
      continue
    if ((y < a[1] - metres && y < b[1] - metres) || (y > a[1] + metres && y > b[1] + metres))
      continue
    if (pointSegmentDistance(point, a, b) < metres) return true
  }
  return false
}

const cellM = 25
const nearM = 0.02

/**
 * Mappers draw neighbours through the same nodes. Where a corner of one outline lies on the
 * edge of another, that edge gets it too.
 */
export function withSharedNodes(polygons: Polygon[]): Polygon[] {
  const cells = new Map<string, Point[]>()
  const seen = new Set<string>()
  for (const point of polygons.flat(2)) {
    const key = point.join()
    if (seen.has(key)) continue
    seen.add(key)
    const cell = point.map(value => Math.floor(value / cellM)).join()
    const others = cells.get(cell)
    if (others) others.push(point)
    else cells.set(cell, [point])
  }
  const cornersOn = (a: Point, b: Point): Point[] => {
    const found: { point: Point; along: number }[] = []
    const range = (axis: 0 | 1) => [
      Math.floor((Math.min(a[axis], b[axis]) - nearM) / cellM),
      Math.floor((Math.max(a[axis], b[axis]) + nearM) / cellM),
    ]
    const [[left, right], [top, bottom]] = [range(0), range(1)]
    for (let x = left!; x <= right!; x++) {
      for (let y = top!; y <= bottom!; y++) {
        for (const point of cells.get(`${x},${y}`) ?? []) {
          const along = Math.hypot(point[0] - a[0], point[1] - a[1])
          const rest = Math.hypot(point[0] - b[0], point[1] - b[1])
          if (along <= nearM || rest <= nearM) continue
          if (pointSegmentDistance(point, a, b) <= nearM) found.push({ point, along })
        }
      }
    }
    return found.sort((one, other) => one.along - other.along).map(({ point }) => point)
  }
  return polygons.map(polygon =>
    polygon.map(closed => {
      const ring = openRing(closed)
      return ring.flatMap((point, index) => [
        point,
        ...cornersOn(point, ring[(index + 1) % ring.length]!),
      ])
    }),
  )
}
