/** Chooses the ramps that join the tiers of a car park. */

import type { Line, Point, Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { resampleLine } from '../../geometry/resample-line'
import { fitRingPlane, type Ground, heightOn } from '../ground/height-plane'
import { type ParkingRamp, rampsOverlap } from './parking-ramp'
import { type RampSetting, rampBetween, type TierSite, tierEdge } from './ramp-search'
import { planeGap, sameLevelM } from './tier-cores'

/**
 * In metres of height: overlapping ramps that differ by no more than this may both stay.
 */
const largestDisagreementM = 0.2

/** A road that cars take between parking spaces. */
export function isParkingAisle(tags: Readonly<Record<string, string>> | undefined): boolean {
  // A service road without a service tag counts as an aisle, but one tagged with another kind,
  // such as a driveway, does not.
  return (
    tags?.highway === 'service' && (tags.service === undefined || tags.service === 'parking_aisle')
  )
}

/**
 * Tries each pair of tiers once and takes candidates greedily, those that the ground shows first.
 * The upper and lower numbers of the result are places in the given list of tiers.
 */
export function parkingRamps(
  tiers: readonly { points: Ring }[],
  ground: Ground,
  carPark: Ring | null | undefined,
  aisles: readonly Line[],
): ParkingRamp[] {
  const sites = tiers.map(
    ({ points }, index): TierSite => ({
      index,
      ring: points,
      edge: tierEdge(points),
      plane: fitRingPlane(points, ground),
    }),
  )
  const setting: RampSetting = { sites, ground, carPark: carPark ?? [] }
  const candidates = sites.flatMap((from, index) =>
    sites.slice(index + 1).flatMap(to => rampBetween(from, to, setting) ?? []),
  )

  const joined = new Groups(sites.length)
  for (const aisle of aisles) joinAlong(aisle, sites, joined)
  // These groups are copied before a ramp is taken, so they hold only what aisles join. Tiers in
  // one such group get no ramp at all, not even a surveyed one.
  const levelGroups = sites.map(({ index }) => joined.of(index))

  const taken: ParkingRamp[] = []
  for (const ramp of [
    ...candidates.filter(({ fromSurvey }) => fromSurvey),
    ...candidates.filter(({ fromSurvey }) => !fromSurvey),
  ]) {
    const { upper, lower, fromSurvey } = ramp
    if (levelGroups[upper] === levelGroups[lower]) continue
    // This asks the live groups, which also count the ramps taken so far. With surveyed ramps 0–1
    // and 1–2 taken, a laid ramp 0–2 is left out, but a surveyed one may still be added.
    if (!fromSurvey && joined.of(upper) === joined.of(lower)) continue
    if (taken.some(other => rampsOverlap(other, ramp) && disagree(other, ramp, sites))) continue
    taken.push(ramp)
    joined.join(upper, lower)
  }
  return taken
}

/** Joins the tiers between which the aisle runs on without a step. */
function joinAlong(aisle: Line, sites: readonly TierSite[], groups: Groups) {
  let previous: { site: TierSite; point: Point } | undefined
  for (const point of resampleLine(aisle)) {
    const site = sites.find(({ ring }) => pointInRing(point, ring))
    if (!site) continue
    if (
      previous &&
      previous.site !== site &&
      planeGap(previous.site.plane, site.plane, previous.point, point) < sameLevelM
    ) {
      groups.join(previous.site.index, site.index)
    }
    // Points outside the tiers leave this as it is, so across a bank the last point on one tier is
    // compared with the first on the next.
    previous = { site, point }
  }
}

/** Sets of numbers that are joined little by little. */
class Groups {
  private readonly groups: number[]

  constructor(count: number) {
    this.groups = Array.from({ length: count }, (_, index) => index)
  }

  of(member: number): number {
    return this.groups[member]!
  }

  /**
   * Both numbers are read before the loop, since it overwrites them. From [0, 1, 2], joining 0
   * with 1 gives [0, 0, 2], and then 1 with 2 gives [0, 0, 0].
   */
  join(a: number, b: number) {
    const from = this.of(b)
    const to = this.of(a)
    for (const [index, group] of this.groups.entries()) if (group === from) this.groups[index] = to
  }
}

/** Somewhere on the second ramp's way the two would need different heights. */
function disagree(first: ParkingRamp, second: ParkingRamp, sites: readonly TierSite[]): boolean {
  const { a, b, widthM } = second
  const length = Math.hypot(b[0] - a[0], b[1] - a[1])
  const side: Point = [-(b[1] - a[1]) / length, (b[0] - a[0]) / length]
  for (let step = 0; step <= 20; step++) {
    const x = a[0] + ((b[0] - a[0]) * step) / 20
    const y = a[1] + ((b[1] - a[1]) * step) / 20
    // Samples the centre line and just inside both edges: 2.7 m to each side on a ramp 6 m wide.
    for (const part of [-0.45, 0, 0.45]) {
      const point: Point = [x + side[0] * widthM * part, y + side[1] * widthM * part]
      const here = rampHeight(first, point, sites)
      const there = rampHeight(second, point, sites)
      if (here === undefined || there === undefined) continue
      if (Math.abs(here - there) > largestDisagreementM) return true
    }
  }
  return false
}

function rampHeight(
  { a, b, widthM, upper, lower }: ParkingRamp,
  [x, y]: Point,
  sites: readonly TierSite[],
): number | undefined {
  const length = Math.hypot(b[0] - a[0], b[1] - a[1])
  const dx = (b[0] - a[0]) / length
  const dy = (b[1] - a[1]) / length
  // Dividing by the length once more makes this a fraction, 0 at the upper end and 1 at the lower,
  // while the distance aside stays in metres.
  const along = ((x - a[0]) * dx + (y - a[1]) * dy) / length
  const aside = Math.abs((y - a[1]) * dx - (x - a[0]) * dy)
  // Rounding must not put the ends of a ramp outside it.
  if (along < -1e-9 || along > 1 + 1e-9 || aside > widthM / 2 + 1e-9) return undefined
  const top = heightOn(sites[upper]!.plane, a)
  const bottom = heightOn(sites[lower]!.plane, b)
  // The height runs evenly between the two tier planes: from 12 m down to 10 m, it is 11 m
  // halfway.
  return top + (bottom - top) * along
}
