/*
 * Places the aim point by walking a set distance along the hole's path and then shifting sideways
 * into the fairway. The path is the central path or, failing that, a straight line from the back
 * tee to the green's centre. Point and direction come from separate walks over the same segments
 * with the same distance, so that the shift is square to the path at that point.
 */
import { lineLength } from '../../geometry/line-distance'
import type { Line, Point } from '../../geometry/point'
import { insideStretches } from '../../geometry/ring-crossings'
import type { AimPoint } from '../layout-document'
import type { HoleGeometry } from './vector-course'

/** 300 yards. */
const longestDriveM = 274.32
const fairwayReachM = 50

/** Where a player aims from the tee of a hole too long to reach in one. */
export function placeAimPoint(
  hole: number,
  par: number,
  { centralPath, teesBackToFwd, greenPoly, greenCenter, fairwayPoly }: HoleGeometry,
  warnings: string[],
): AimPoint | undefined {
  if (par <= 3) return undefined
  const backTee = teesBackToFwd[0]
  let line = centralPath
  if (line.length < 2) {
    if (!backTee || greenPoly.length === 0) {
      warnings.push(`hole ${hole}: no Centralpath/tees — aim skipped`)
      return undefined
    }
    line = [backTee, greenCenter]
  }
  // A path of 300 m gives 255 m; from about 323 m on, the longest drive is the limit.
  const distance = Math.min(longestDriveM, 0.85 * lineLength(line))
  const onLine = pointAlongPath(line, distance)
  const [x, y] =
    fairwayPoly.length < 3
      ? onLine
      : fairwayCenterAt(onLine, directionAlongPath(line, distance), fairwayPoly)
  return { id: `aim-${hole}`, type: 'aimPoint', x, y }
}

function segmentsOf(line: Line) {
  return line.slice(1).map((end, index) => {
    const start = line[index]!
    return { start, end, length: Math.hypot(end[0] - start[0], end[1] - start[1]) }
  })
}

function pointAlongPath(line: Line, distance: number): Point {
  if (distance <= 0) return line[0]!
  let walked = 0
  for (const { start, end, length } of segmentsOf(line)) {
    if (walked + length >= distance) {
      // Dividing by a length this close to zero would give a useless share.
      if (length < 1e-9) return start
      const t = (distance - walked) / length
      return [start[0] + (end[0] - start[0]) * t, start[1] + (end[1] - start[1]) * t]
    }
    walked += length
  }
  return line.at(-1)!
}

function directionAlongPath(line: Line, distance: number): Point {
  let walked = 0
  for (const { start, end, length } of segmentsOf(line)) {
    walked += length
    if (length >= 1e-9 && walked >= distance) {
      return [(end[0] - start[0]) / length, (end[1] - start[1]) / length]
    }
  }
  // Reached when no segment with a real length covers the distance, as when the points coincide.
  const [x, y] = line[0]!
  const [endX, endY] = line.at(-1)!
  const length = Math.hypot(endX - x, endY - y)
  return length === 0 ? [0, 1] : [(endX - x) / length, (endY - y) / length]
}

/** Moves a point sideways to the middle of the fairway nearest to it. */
function fairwayCenterAt(point: Point, [dx, dy]: Point, fairway: Line): Point {
  const across: Point = [-dy, dx]
  // Starts at the limit, so a stretch whose near edge is more than 50 m away is passed over, and
  // the point stays put if none is left. Stretches of -30 to -10 and 15 to 45 give offsets of 10
  // and 15, so the centre becomes -20.
  let nearest = fairwayReachM
  let centre = 0
  for (const [from, to] of insideStretches(point, across, fairway)) {
    const offset = from <= 0 && to >= 0 ? 0 : Math.min(Math.abs(from), Math.abs(to))
    if (offset > nearest) continue
    nearest = offset
    centre = (from + to) / 2
  }
  return [point[0] + across[0] * centre, point[1] + across[1] * centre]
}
