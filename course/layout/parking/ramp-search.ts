/** Finds the best place for a ramp between two tiers of a car park. */

import { closeRing, nearestOnSegment, openRing } from '../../geometry/canvas-geometry'
import type { Point, Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { distanceToRing } from '../../geometry/pole-of-inaccessibility'
import { resampleLine } from '../../geometry/resample-line'
import { roundPoint } from '../../geometry/round-metres'
import { type Ground, type HeightPlane, heightOn } from '../ground/height-plane'
import type { ParkingRamp } from './parking-ramp'

/** A tier as the search needs it: worked out once, used against every other tier. */
export interface TierSite {
  /**
   * Handed back as upper or lower in the finished ramp, so it has to mean the same to the caller
   * as it does here.
   */
  index: number
  ring: Ring
  /** The ring with a point at every metre. */
  edge: Ring
  /**
   * Read at canvas points, the same ones that ground.sample takes, and not at columns and rows as
   * the plane of a TierCore is.
   */
  plane: HeightPlane
}

export interface RampSetting {
  sites: readonly TierSite[]
  ground: Ground
  /** No limit when it has fewer than three points. */
  carPark: Ring
}

interface Placement {
  start: Point
  end: Point
  length: number
  /** Sideways, one metre long. */
  side: Point
}

const rampWidthM = 6
/**
 * Edge points farther than this from the other tier are dropped before any pairing, which keeps
 * the search small.
 */
const farthestEdgeM = 25
const shortestSpanM = 2
const longestSpanM = 45
const reachM = 1.5
/**
 * Half of rampWidthM, so that tests at this offset follow both sides of the ramp.
 */
const clearanceM = 3
/**
 * Rise per metre of length: a ramp 20 m long may bridge 2.4 m at most.
 */
const steepestGrade = 0.12
const surveyOffsetM = 2.5
const largestMisfitM = 0.3
/** The corners of a tier are no place for a ramp. */
const cornerPoints = 4
const triedPoints = 12

export function tierEdge(ring: Ring): Ring {
  // The ring is closed first so that its last side gets points too, then opened again so that the
  // first point does not count twice.
  return openRing(resampleLine(closeRing(ring)))
}

export function rampBetween(
  from: TierSite,
  to: TierSite,
  setting: RampSetting,
): ParkingRamp | undefined {
  const nearEdge = (site: TierSite, other: TierSite) =>
    site.edge
      .map(point => ({ point, distance: distanceToRing(point, other.ring) }))
      .filter(({ distance }) => distance <= farthestEdgeM)
  const fromEdge = nearEdge(from, to)
  const toEdge = nearEdge(to, from)
  if (fromEdge.length < 3 || toEdge.length < 3) return undefined

  const place = placer(from, to, setting)
  const surveyed = surveyedRamp(
    fromEdge.map(({ point }) => point),
    toEdge.map(({ point }) => point),
    from,
    to,
    place,
    setting.ground,
  )
  // The ground has the first say; a ramp is drawn only where no surveyed placement stays within
  // the misfit limit.
  const placement = surveyed ?? drawnRamp(fromEdge, from, to, place)
  if (!placement) return undefined
  const { start, end } = placement
  // Point a has to end up on the upper tier, so ends and tiers are swapped together. At equal
  // heights the from tier counts as the upper one.
  const isDownhill = heightOn(from.plane, start) >= heightOn(to.plane, end)
  const [a, b, upper, lower] = isDownhill ? [start, end, from, to] : [end, start, to, from]
  return {
    a: roundPoint(a),
    b: roundPoint(b),
    widthM: rampWidthM,
    upper: upper.index,
    lower: lower.index,
    fromSurvey: surveyed !== undefined,
  }
}

type Placer = (a: Point, b: Point, reach: number) => Placement | undefined

const beside = ([x, y]: Point, side: Point, offset: number): Point => [
  x + side[0] * offset,
  y + side[1] * offset,
]

const between = (a: Point, b: Point, t: number): Point => [
  a[0] + (b[0] - a[0]) * t,
  a[1] + (b[1] - a[1]) * t,
]

const offsets = [-clearanceM, 0, clearanceM]

/** Both ends rest on their tiers; the way between stays in the car park and off other tiers. */
function placer(from: TierSite, to: TierSite, { sites, carPark }: RampSetting): Placer {
  // Compared by identity: from and to must be the very objects in sites. A copy would count as
  // another tier, and its own ring would rule out every placement.
  const others = sites.filter(site => site !== from && site !== to)
  return (a, b, reach) => {
    const span = Math.hypot(b[0] - a[0], b[1] - a[1])
    // Points this close give no dependable direction, and a span of zero would divide by zero
    // below.
    if (span < 0.5) return undefined
    const direction: Point = [(b[0] - a[0]) / span, (b[1] - a[1]) / span]
    const side: Point = [-direction[1], direction[0]]
    // Both ends move outwards onto their tiers. With a at (0, 0), b at (10, 0) and a reach of 1.5,
    // the ramp runs from (-1.5, 0) to (11.5, 0) and is 13 m long.
    const start = beside(a, direction, -reach)
    const end = beside(b, direction, reach)
    const rests = (point: Point, { ring }: TierSite) =>
      offsets.every(offset => pointInRing(beside(point, side, offset), ring))
    if (!rests(start, from) || !rests(end, to)) return undefined
    // Tests 21 places from end to end, 2.4 m apart on a ramp of 48 m. Other tiers are tested
    // against the middle line only, the car park against both sides as well.
    for (let step = 0; step <= 20; step++) {
      const point = between(start, end, step / 20)
      if (others.some(({ ring }) => pointInRing(point, ring))) return undefined
      if (carPark.length < 3) continue
      if (!offsets.every(offset => pointInRing(beside(point, side, offset), carPark))) {
        return undefined
      }
    }
    return { start, end, length: span + 2 * reach, side }
  }
}

/** The place where the ground comes closest to a straight ramp. */
function surveyedRamp(
  fromEdge: Ring,
  toEdge: Ring,
  from: TierSite,
  to: TierSite,
  place: Placer,
  ground: Ground,
): Placement | undefined {
  // Edge points lie a metre apart, so taking every second one on both tiers leaves about a quarter
  // of the pairs to try.
  const everySecond = (_: Point, index: number) => index % 2 === 0
  const ends = toEdge.filter(everySecond)
  let best: Placement | undefined
  // Starts as the largest misfit allowed and shrinks to that of the best ramp so far, which lets
  // misfitOf give up sooner on later pairs.
  let smallest = largestMisfitM
  for (const a of fromEdge.filter(everySecond)) {
    for (const b of ends) {
      const span = Math.hypot(b[0] - a[0], b[1] - a[1])
      if (span < shortestSpanM || span > longestSpanM) continue
      const placement = place(a, b, reachM)
      if (!placement) continue
      const top = heightOn(from.plane, placement.start)
      const bottom = heightOn(to.plane, placement.end)
      if (Math.abs(top - bottom) / placement.length > steepestGrade) continue
      const misfit = misfitOf(placement, top, bottom, ground, smallest)
      // The first ramp may just meet the limit. Later ones must be better by more than rounding
      // error, so the earliest of equals stays; an infinite misfit fails both tests.
      if (best ? misfit < smallest - 1e-9 : misfit <= smallest) {
        best = placement
        smallest = misfit
      }
    }
  }
  return best
}

/** The mean distance of the ground from the ramp; infinite as soon as it passes the limit. */
function misfitOf(
  { start, end, length, side }: Placement,
  top: number,
  bottom: number,
  ground: Ground,
  limit: number,
): number {
  // Samples lie a metre apart at most. A length of 13 m gives 14 rows of three, so count is 42 and
  // a limit of 0.3 is passed once the sum exceeds 12.6.
  const steps = Math.max(4, Math.ceil(length))
  const count = (steps + 1) * 3
  let sum = 0
  for (let step = 0; step <= steps; step++) {
    const t = step / steps
    const height = top + (bottom - top) * t
    const point = between(start, end, t)
    for (const offset of [-surveyOffsetM, 0, surveyOffsetM]) {
      sum += Math.abs(ground.sample(...beside(point, side, offset)) - height)
    }
    // The sum can only grow, so the mean is already certain to pass the limit.
    if (sum > limit * count) return Number.POSITIVE_INFINITY
  }
  return sum / count
}

/** Without a ramp in the ground, one is laid near an end of the tiers' common bank. */
function drawnRamp(
  edge: readonly { point: Point; distance: number }[],
  from: TierSite,
  to: TierSite,
  place: Placer,
): Placement | undefined {
  const nearest = Math.min(...edge.map(({ distance }) => distance))
  const bank = edge.filter(({ distance }) => distance <= nearest + 2).map(({ point }) => point)
  if (bank.length < 3) return undefined
  // Has to come before the sort: runDirection adds up steps between neighbours and needs the
  // points in the order of the ring.
  const direction = runDirection(bank)
  const placeAlong = ([x, y]: Point) => x * direction[0] + y * direction[1]
  bank.sort((p, q) => placeAlong(p) - placeAlong(q))

  let best: { placement: Placement; drop: number } | undefined
  // Each pass starts from one end of the bank, skips the corner points and takes the first place
  // that fits. Of the two, the one with the smaller drop wins.
  for (const run of [bank, bank.toReversed()]) {
    for (const a of run.slice(cornerPoints, cornerPoints + triedPoints)) {
      const b = nearestOnRing(a, to.ring)
      const drop = Math.abs(heightOn(from.plane, a) - heightOn(to.plane, b))
      const span = Math.hypot(b[0] - a[0], b[1] - a[1])
      // Lengthens the ramp until the grade is met. A drop of 1.8 m needs 15 m; with a span of 5 m
      // each end reaches 5 m into its tier.
      const placement = place(a, b, Math.max(reachM, (drop / steepestGrade - span) / 2))
      if (!placement) continue
      if (!best || drop < best.drop) best = { placement, drop }
      break
    }
  }
  return best?.placement
}

function runDirection(points: readonly Point[]): Point {
  let x = 0
  let y = 0
  for (let index = 1; index < points.length; index++) {
    const dx = points[index]![0] - points[index - 1]![0]
    const dy = points[index]![1] - points[index - 1]![1]
    // A longer step jumps from one stretch of the edge to another.
    if (Math.hypot(dx, dy) >= 2) continue
    x += dx
    y += dy
  }
  // Steps that cancel out, or were all skipped, leave no direction, so the line from the first
  // point to the last stands in.
  if (Math.hypot(x, y) < 1e-9) {
    x = points.at(-1)![0] - points[0]![0]
    y = points.at(-1)![1] - points[0]![1]
  }
  // Coinciding ends give a zero vector here instead of NaN, and the sort by it then leaves the
  // order as it was.
  const length = Math.hypot(x, y) || 1
  return [x / length, y / length]
}

function nearestOnRing(point: Point, ring: Ring): Point {
  let nearest = ring[0]!
  let distance = Number.POSITIVE_INFINITY
  // Starting from the last point brings in the side that closes the ring.
  let previous = ring.at(-1)!
  for (const current of ring) {
    const candidate = nearestOnSegment(point, previous, current)
    const away = Math.hypot(candidate[0] - point[0], candidate[1] - point[1])
    if (away < distance) {
      nearest = candidate
      distance = away
    }
    previous = current
  }
  return nearest
}
