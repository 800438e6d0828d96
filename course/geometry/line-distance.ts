/** Places along a line, told by their distance in metres from its first point. */
import type { Line, Point } from './point'

export function lineLength(line: Readonly<Line>): number {
  return nodeDistances(line).at(-1) ?? 0
}

/** How far along the line each node is. */
export function nodeDistances(line: Readonly<Line>): number[] {
  let walked = 0
  return line.map((point, index) => {
    const previous = line[index - 1]
    if (previous) walked += Math.hypot(point[0] - previous[0], point[1] - previous[1])
    return walked
  })
}

/** For every node the mean of the values at the nodes within reach along the line. */
export function meansAlongLine(
  distances: readonly number[],
  values: readonly number[],
  reachM: number,
): number[] {
  return distances.map((here, index) => {
    let first = index
    while (first > 0 && here - distances[first - 1]! <= reachM) first--
    let sum = 0
    let place = first
    for (; place < distances.length && distances[place]! - here <= reachM; place++) {
      sum += values[place]!
    }
    return sum / (place - first)
  })
}

export function nearestOnLine(
  [x, y]: Point,
  line: Readonly<Line>,
): { distance: number; along: number } {
  const nearest = { distance: Infinity, along: 0 }
  let walked = 0
  for (let index = 1; index < line.length; index++) {
    const [x1, y1] = line[index - 1]!
    const [x2, y2] = line[index]!
    const length = Math.hypot(x2 - x1, y2 - y1)
    const projected = length && ((x - x1) * (x2 - x1) + (y - y1) * (y2 - y1)) / length
    const along = Math.min(length, Math.max(0, projected))
    const t = length && along / length
    const distance = Math.hypot(x - (x1 + (x2 - x1) * t), y - (y1 + (y2 - y1) * t))
    if (distance < nearest.distance) {
      nearest.distance = distance
      nearest.along = walked + along
    }
    walked += length
  }
  return nearest
}

/** The line from one distance to another; the very same points when that is all of it. */
export function partOfLine(line: Readonly<Line>, from: number, to: number): Line {
  const distances = nodeDistances(line)
  const length = distances.at(-1) ?? 0
  if (from <= 1e-6 && to >= length - 1e-6) return line.map(([x, y]) => [x, y])
  const inside = line.filter((_, index) => distances[index]! > from && distances[index]! < to)
  return [
    pointAt(line, distances, from),
    ...inside.map(([x, y]): Point => [x, y]),
    pointAt(line, distances, to),
  ]
}

function pointAt(line: Readonly<Line>, distances: readonly number[], distance: number): Point {
  for (let index = 1; index < line.length; index++) {
    const start = distances[index - 1]!
    const end = distances[index]!
    if (end <= start || end < distance) continue
    const t = (distance - start) / (end - start)
    const [x1, y1] = line[index - 1]!
    const [x2, y2] = line[index]!
    return [x1 + (x2 - x1) * t, y1 + (y2 - y1) * t]
  }
  const [x, y] = line.at(-1)!
  return [x, y]
}
