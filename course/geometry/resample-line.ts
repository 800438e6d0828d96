/*
 * Walks the line segment by segment and carries the unfinished metre across corners, so spacing is
 * measured along the line.
 */
import type { Line, Point } from './point'

const shortestSegmentM = 1e-8
const endToleranceM = 0.25

/** A point at every metre of the line, and its end. */
export function resampleLine(line: readonly Point[]): Line {
  const [first] = line
  const end = line.at(-1)
  if (!first || !end) return []
  const points: Line = [[first[0], first[1]]]
  let toNext = 1
  for (let index = 1; index < line.length; index++) {
    const [ax, ay] = line[index - 1]!
    const [bx, by] = line[index]!
    const length = Math.hypot(bx - ax, by - ay)
    if (!(length > shortestSegmentM)) continue
    let along = toNext
    for (; along <= length; along++) {
      points.push([ax + ((bx - ax) * along) / length, ay + ((by - ay) * along) / length])
    }
    // After a segment of 2.5 metres, along is 3, so the next point lies 0.5 into the following
    // segment.
    toNext = along - length
  }
  const last = points.at(-1)!
  // The end replaces a point just before it: 3.1 metres give 0, 1, 2 and 3.1.
  if (Math.hypot(end[0] - last[0], end[1] - last[1]) <= endToleranceM) points.pop()
  points.push([end[0], end[1]])
  return points
}
