import type { Line, Point, Ring } from '../../geometry/point'

const closestPoints = 0.01

/** A closed band along one side of the line; empty when the line has no length. */
export function shoreBand(line: Readonly<Line>, width: number): Ring {
  const points: Line = []
  for (const point of line) {
    const last = points.at(-1)
    if (!last || distance(point, last) >= closestPoints) points.push(point)
  }
  if (points.length < 2) return []
  const normals = points.slice(1).map(([x, y], index): Point => {
    const [fromX, fromY] = points[index]!
    const length = distance([x, y], [fromX, fromY]) || 1
    return [(y - fromY) / length, -(x - fromX) / length]
  })
  const offset = points.map(([x, y], index): Point => {
    const next = normals[index] ?? normals.at(-1)!
    const [dx, dy] = cornerNormal(normals[index - 1] ?? next, next)
    return [x + dx * width, y + dy * width]
  })
  return [...points, ...offset.reverse(), points[0]!].map(([x, y]) => [x, y])
}

/** Longer at corners, up to twice, so that the band keeps its width. */
function cornerNormal(before: Point, after: Point): Point {
  const sum: Point = [before[0] + after[0], before[1] + after[1]]
  const length = Math.hypot(...sum)
  if (length < 1e-6) return after
  const scale = length * Math.max(0.5, length / 2)
  return [sum[0] / scale, sum[1] / scale]
}

const distance = (a: Point, b: Point) => Math.hypot(a[0] - b[0], a[1] - b[1])
