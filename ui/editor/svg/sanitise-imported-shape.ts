/** Takes what is no number out of an imported shape and keeps the rest of it. */
import { isPlainObject } from '../../../course/catalogs/json-value'
import type { Line, Point } from '../../../course/geometry/point'
import type { LayoutFeature } from '../../../course/layout/layout-document'

/**
 * Running totals that the caller owns; each call adds to them, so one object can serve a whole
 * import.
 */
export interface ImportCounts {
  removedPoints: number
  straightenedSegments: number
  clearedFields: number
}

const numberFields = [
  'opacity',
  'curveTension',
  'curveSegments',
  'strokeWidth',
  'pointRadius',
  'treeSpacingCm',
  'houseSpacingCm',
] as const

const isReadable = (point: unknown): point is Point =>
  Array.isArray(point) && Number.isFinite(point[0]) && Number.isFinite(point[1])

/**
 * An entry that is no array passes as it is, and an empty one is a straight segment.
 */
const isReadableEntry = (entry: unknown) => !Array.isArray(entry) || entry.every(isReadable)

/**
 * The given shape is never altered. It comes back as the same object when nothing had to be
 * cleaned, otherwise as a shallow copy.
 */
export function sanitiseImportedShape(shape: LayoutFeature, counts: ImportCounts): LayoutFeature {
  if (!isPlainObject(shape)) return shape
  const cleaned = { ...shape }
  const own: ImportCounts = { removedPoints: 0, straightenedSegments: 0, clearedFields: 0 }
  for (const field of numberFields) {
    const value: unknown = cleaned[field]
    if (value === undefined || Number.isFinite(value)) continue
    // NaN, infinities and null are removed, null being what JSON makes of NaN. Values of other
    // types are left as they are.
    if (value !== null && typeof value !== 'number') continue
    delete cleaned[field]
    own.clearedFields++
  }

  const { points, bezierControls, nodeTypes } = shape
  // Returns a readable entry unchanged and replaces an unreadable one by the empty entry of a
  // straight segment.
  const isStraight = (entry: Line) => {
    if (isReadableEntry(entry)) return entry
    own.straightenedSegments++
    return []
  }
  // Indices are kept instead of points because the controls and node types are looked up by the
  // old positions.
  const kept = Array.isArray(points)
    ? points.flatMap((point, index) => (isReadable(point) ? index : []))
    : []
  own.removedPoints = Array.isArray(points) ? points.length - kept.length : 0
  if (own.removedPoints > 0) {
    cleaned.points = kept.map(index => points[index]!)
    if (bezierControls) {
      cleaned.bezierControls = controlsBetween(kept, shape, isStraight)
    }
    // Node types can be matched to points only when there is one for each.
    if (nodeTypes?.length === points.length) {
      cleaned.nodeTypes = kept.map(index => nodeTypes[index]!)
    }
  } else if (bezierControls) {
    cleaned.bezierControls = bezierControls.map(isStraight)
  }

  counts.removedPoints += own.removedPoints
  counts.straightenedSegments += own.straightenedSegments
  counts.clearedFields += own.clearedFields
  const isChanged = Object.values(own).some(count => count > 0)
  return isChanged ? cleaned : shape
}

/** The segments between the points that stay; one over a gap takes what led into and out of it. */
function controlsBetween(
  kept: readonly number[],
  { points, bezierControls = [], renderType = 'polygon' }: LayoutFeature,
  checked: (entry: Line) => Line,
): Line[] {
  const isRing = renderType === 'polygon'
  // A ring has one more segment, from the last point back to the first.
  const count = kept.length < 2 ? 0 : isRing ? kept.length : kept.length - 1
  return kept.slice(0, count).map((from, index): Line => {
    const to = kept[(index + 1) % kept.length]!
    const leaving = bezierControls[from]
    // Neighbours keep their own segment; the remainder makes the last point and the first
    // neighbours too.
    if ((from + 1) % points.length === to) return checked(leaving ?? [])
    // With point 2 of five gone, the segment from 1 to 3 leaves by entry 1 and arrives by entry 2.
    // Unless both are readable cubics it becomes straight.
    const arriving = bezierControls[(to - 1 + points.length) % points.length]
    const [c1, c2] = [leaving?.[0], arriving?.[1]]
    const areCurves = leaving?.length === 2 && arriving?.length === 2
    return areCurves && isReadable(c1) && isReadable(c2) ? [c1, c2] : []
  })
}
