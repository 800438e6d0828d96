import { pointSegmentDistance } from '../../geometry/canvas-geometry'
import { lineLength } from '../../geometry/line-distance'
import type { Line, Point } from '../../geometry/point'
import { yardsPerMetre } from './course-card'

interface Place {
  x: number
  y: number
}

/** Tees that play straight at the flag whatever the hole's par. */
const parThreeTees = ['Par 3', 'Par 3 Random']

/** From a point along the rest of a line, joining it at the end of its nearest segment. */
export function distanceToLineEnd(point: Point, line: Line): number {
  let nearest = Number.POSITIVE_INFINITY
  let remaining = 0
  for (let index = 1; index < line.length; index++) {
    const start = line[index - 1]!
    const end = line[index]!
    const distance = pointSegmentDistance(point, start, end)
    if (distance < nearest) {
      nearest = distance
      remaining = lineLength([point, end])
    } else {
      remaining += lineLength([start, end])
    }
  }
  return remaining
}

/** Whole yards as the hole is played, or none when it says nothing about where to. */
export function teeYardage(
  tee: Place & { label?: string | null },
  hole: { aimPoint?: Place | null; pins?: readonly Place[]; par?: number; playLine?: Line },
): number | undefined {
  const { aimPoint, pins = [], par = 4, playLine = [] } = hole
  const between = (a: Place, b: Place) => Math.hypot(a.x - b.x, a.y - b.y)
  const flag = pins.length > 0 ? centreOf(pins) : undefined
  let metres: number
  if (playLine.length >= 2) {
    // As the server measures it: else a hole's yards would jump with its first edit.
    const [x, y] = playLine.at(-1)!
    metres = distanceToLineEnd([tee.x, tee.y], playLine) + (flag ? between({ x, y }, flag) : 0)
  } else if (flag && aimPoint && par >= 4 && !parThreeTees.includes(tee.label ?? '')) {
    metres = between(tee, aimPoint) + between(aimPoint, flag)
  } else {
    const aim = flag ?? aimPoint
    if (!aim) return undefined
    metres = between(tee, aim)
  }
  return Math.round(metres * yardsPerMetre)
}

function centreOf(places: readonly Place[]): Place {
  return {
    x: places.reduce((sum, { x }) => sum + x, 0) / places.length,
    y: places.reduce((sum, { y }) => sum + y, 0) / places.length,
  }
}
