/** Strings power lines from tower to tower and turns the towers into the line. */

import { addTo } from '../../basics/add-to'
import { nodeDistances } from '../../geometry/line-distance'
import type { Line, Point } from '../../geometry/point'
import type { InfrastructureLine, Landmark } from '../../sources/map/map-context'

export interface PowerLineSpans {
  /** The lines that are drawn as spans. */
  carried: Set<InfrastructureLine>
  /**
   * Both ends are the towers' own points, not the places on the line nearest to them.
   */
  spans: [Point, Point][]
  /** In degrees, by the tower's place among the landmarks. */
  yawByLandmark: Map<number, number>
}

/**
 * The reach is inclusive: a tower exactly this far from the line still stands on it.
 */
const towerReachM = 3
/**
 * Shorter spans are skipped, which also keeps the direction from being divided by a length of
 * zero.
 */
const shortestSpanM = 1
/** Spans that pull a tower in opposite directions leave next to nothing of their sum. */
const leastPull = 0.1

/**
 * Finds the towers standing on each power line, orders them by their distance along it and joins
 * neighbours with straight spans. The directions of a tower's spans are collected across all
 * lines, so its yaw can be worked out only after the last line.
 */
export function powerLineSpans(
  lines: readonly InfrastructureLine[],
  landmarks: readonly Pick<Landmark, 'type' | 'point'>[],
): PowerLineSpans {
  const carried = new Set<InfrastructureLine>()
  const spans: [Point, Point][] = []
  const directions = new Map<number, Point[]>()
  const addDirection = (landmark: number, direction: Point) => {
    addTo(directions, landmark, direction)
  }
  const towers = landmarks.flatMap(({ type, point }, landmark) =>
    type === 'power_tower' ? [{ landmark, point }] : [],
  )

  for (const line of lines) {
    if (towers.length === 0 || line.surface !== 'power_line' || line.points.length < 2) continue
    const distances = nodeDistances(line.points)
    const onLine = towers
      .flatMap(tower => {
        const along = placeOnLine(tower.point, line.points, distances)
        return along === undefined ? [] : [{ ...tower, along }]
      })
      .sort((a, b) => a.along - b.along)
    // One tower is enough to make the line carried, even though it gives no span.
    if (onLine.length > 0) carried.add(line)
    for (const [index, to] of onLine.entries()) {
      const from = onLine[index - 1]
      if (!from) continue
      const x = to.point[0] - from.point[0]
      const y = to.point[1] - from.point[1]
      const length = Math.hypot(x, y)
      // The skipped tower is still the start of the next span.
      if (length < shortestSpanM) continue
      spans.push([from.point, to.point])
      for (const { landmark } of [from, to]) addDirection(landmark, [x / length, y / length])
    }
  }

  const yawByLandmark = new Map(
    [...directions].map(([landmark, own]) => {
      // Adding unit vectors gives the mean direction whatever the span lengths. Spans along [1, 0]
      // and [0, 1] sum to [1, 1], which is 45 degrees and a yaw of 135. If [1, 0] meets [-1, 0],
      // the sum vanishes and the first direction alone gives 90.
      const sum = own.reduce<Point>(([x, y], [dx, dy]) => [x + dx, y + dy], [0, 0])
      const [x, y] = Math.hypot(...sum) > leastPull ? sum : own[0]!
      return [landmark, (Math.atan2(y, x) * 180) / Math.PI + 90]
    }),
  )
  return { carried, spans, yawByLandmark }
}

/** How far along the line the point stands; none when it stands beside it. */
function placeOnLine([x, y]: Point, line: Line, distances: readonly number[]): number | undefined {
  let nearest = towerReachM
  let along: number | undefined
  for (let index = 1; index < line.length; index++) {
    const [ax, ay] = line[index - 1]!
    const [bx, by] = line[index]!
    const length = distances[index]! - distances[index - 1]!
    // A segment without length gets a zero direction, so it is measured as the point where it
    // starts.
    const ux = length > 0 ? (bx - ax) / length : 0
    const uy = length > 0 ? (by - ay) / length : 0
    const onSegment = Math.min(length, Math.max(0, (x - ax) * ux + (y - ay) * uy))
    const distance = Math.hypot(ax + ux * onSegment - x, ay + uy * onSegment - y)
    // Starting from the reach, the limit shrinks to the best distance so far; of two equally near
    // segments the later one wins.
    if (distance > nearest) continue
    nearest = distance
    along = distances[index - 1]! + onSegment
  }
  return along
}
