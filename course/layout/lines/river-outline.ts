/** Turns streams, which are drawn as lines of varying width, into areas. */

import { sampleBezierPath } from '../../geometry/bezier'
import { clipLineToBox, isInBox, samePoint } from '../../geometry/canvas-geometry'
import type { Line, Point, Ring } from '../../geometry/point'
import { resampleLine } from '../../geometry/resample-line'
import type { WaterRecord } from '../../sources/document/prepared-sources'
import { ringWaterOf, tracedRecordOf } from '../../sources/document/shape-provenance'
import type { LayoutFeature } from '../layout-document'
import { halfWidths, smallestHalfWidthM, type WidthSources } from './half-widths'

type DrawnLine = Pick<
  LayoutFeature,
  'points' | 'curveEnabled' | 'curveMode' | 'bezierControls' | 'curveSegments'
>

/** None for anything but a river drawn as a line, and for a line without length. */
export function riverOutline(
  feature: DrawnLine & WidthSources & Pick<LayoutFeature, 'surface' | 'renderType'>,
  marginM = 0,
): Ring | undefined {
  if (feature.surface !== 'river' || feature.renderType !== 'line') return undefined
  return lineOutline(curvePoints(feature), feature, marginM)
}

/** The line as it is drawn, its curves sampled. */
function curvePoints(feature: DrawnLine): Line {
  const { points, curveEnabled, curveMode, bezierControls, curveSegments = 6 } = feature
  const isCurved =
    curveEnabled && curveMode === 'bezier' && bezierControls?.length === points.length - 1
  if (!isCurved || points.length < 2) return points
  return [...sampleBezierPath(points, bezierControls, curveSegments), points.at(-1)!]
}

export function lineOutline(line: Line, feature: WidthSources, marginM = 0): Ring | undefined {
  const points = resampleLine(nearPart(line))
  if (points.length < 3) return undefined

  const left = halfWidths(points, feature)
  const right = [...left]
  holdInBends(points, left, right)
  const sideOf = (offsets: readonly number[], sign: 1 | -1) =>
    points.map(([x, y], index): Point => {
      const [nx, ny] = leftNormal(points, index)
      const offset = sign * (offsets[index]! + marginM)
      return [x + nx * offset, y + ny * offset]
    })
  const leftSide = sideOf(left, 1)
  const rightSide = sideOf(right, -1).reverse()
  return [
    ...leftSide,
    ...roundCap(leftSide.at(-1)!, rightSide[0]!),
    ...rightSide,
    ...roundCap(rightSide.at(-1)!, leftSide[0]!),
  ]
}

/** No course is as large as this, on any side of its canvas. */
const farthestM = 10_000
const farBox = { minX: -farthestM, minY: -farthestM, maxX: farthestM, maxY: farthestM }

/** A misplaced node may lie a thousand kilometres away, and the outline has a point each metre. */
function nearPart(line: Line): Line {
  return line.every(point => isInBox(point, farBox)) ? line : clipLineToBox(line, farBox).flat()
}

function leftNormal(points: Line, index: number): Point {
  const [ax, ay] = points[index - 1] ?? points[index]!
  const [bx, by] = points[index + 1] ?? points[index]!
  const length = Math.hypot(bx - ax, by - ay)
  return length > 0 ? [-(by - ay) / length, (bx - ax) / length] : [0, 0]
}

/** The inner side of a tight bend would otherwise fold over itself. */
function holdInBends(points: Line, left: number[], right: number[]) {
  for (let index = 2; index < points.length - 2; index++) {
    const [ax, ay] = points[index - 2]!
    const [x, y] = points[index]!
    const [bx, by] = points[index + 2]!
    const before = Math.hypot(x - ax, y - ay)
    const after = Math.hypot(bx - x, by - y)
    if (before === 0 || after === 0) continue
    const cross = ((x - ax) * (by - y) - (y - ay) * (bx - x)) / (before * after)
    const dot = ((x - ax) * (bx - x) + (y - ay) * (by - y)) / (before * after)
    const angle = Math.acos(Math.min(1, Math.max(-1, dot)))
    if (angle <= 1e-4) continue
    const inner = cross > 0 ? left : right
    const limit = Math.max(smallestHalfWidthM, (2 / angle) * 0.9)
    inner[index] = Math.min(inner[index]!, limit)
  }
}

/** The points of a half circle from one side to the other, without its ends. */
function roundCap(from: Point, to: Point): Point[] {
  if (samePoint(from, to)) return []
  const x = (from[0] + to[0]) / 2
  const y = (from[1] + to[1]) / 2
  const dx = from[0] - x
  const dy = from[1] - y
  return Array.from({ length: 11 }, (_, step): Point => {
    const angle = ((step + 1) * Math.PI) / 12
    const cos = Math.cos(angle)
    const sin = Math.sin(angle)
    return [x + dx * cos + dy * sin, y + dy * cos - dx * sin]
  })
}

/** What is known about the water that the feature was drawn from. */
export function riverWaterOf(feature: object): WaterRecord | undefined {
  const source = tracedRecordOf(feature)?.source
  return Array.isArray(source) ? ringWaterOf(source as Ring) : undefined
}
