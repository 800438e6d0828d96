/** Where a course's finest ground lies and how far it reaches, and the rules for changing that. */

import { boxUnion, middleOf } from '../../../course/catalogs/canvas-plan'
import type { CanvasChange } from '../../../course/draft/changes/draft-change'
import { heldMetresPerLonDegree, metresPerDegree } from '../../../course/geometry/degree-length'
import { type GeoBounds, geometryBounds } from '../../../course/geometry/geometry-bounds'
import type { CourseGeometry } from '../../../server/types/directory'
import type { LayoutHole } from '../../../server/types/directory-course'
import type { CanvasPlan, LatLon } from '../../../server/types/place'

/** Without a width and a length it is a square. `innerMeters` is always the longer side. */
export type FootprintPlan = CanvasPlan & { widthMeters?: number; lengthMeters?: number }
export type FootprintSide = 'width' | 'length'

export const longestSide = 12_000
export const sideStep = 100
const shortestSide = 200
/** At least one side is this long. */
const shortestLongerSide = 800
const usualMargin = 1500
const firstFootprintSide = 1500
/** Ground beyond the golf, on both sides together. */
const groundRoundGolf = 300

export const footprintSides = (plan: FootprintPlan): Record<FootprintSide, number> => ({
  width: plan.widthMeters ?? plan.innerMeters,
  length: plan.lengthMeters ?? plan.innerMeters,
})

const rounded = (degrees: number) => Math.round(degrees * 1e6) / 1e6
export const roundedPlace = ({ lat, lon }: LatLon): LatLon => ({
  lat: rounded(lat),
  lon: rounded(lon),
})

type Squares = Pick<CanvasPlan, 'innerMeters' | 'outerMeters'>

const marginOf = ({ innerMeters, outerMeters }: Squares) => Math.max(0, outerMeters - innerMeters)

/** Gives a footprint as much ground round it as another has. */
export const withMarginOf = <Plan extends Squares>(other: Squares, plan: Plan): Plan => ({
  ...plan,
  outerMeters: plan.innerMeters + marginOf(other),
})

function withSides(
  center: LatLon,
  { width, length }: Record<FootprintSide, number>,
  replaced?: CanvasPlan | null,
): FootprintPlan {
  const innerMeters = Math.max(width, length)
  const margin = replaced ? marginOf(replaced) : usualMargin
  return {
    center,
    innerMeters,
    outerMeters: innerMeters + margin,
    widthMeters: width,
    lengthMeters: length,
  }
}

export function movedFootprint(plan: FootprintPlan | null, to: LatLon): FootprintPlan {
  const center = roundedPlace(to)
  if (plan) return { ...plan, center }
  return withSides(center, { width: firstFootprintSide, length: firstFootprintSide })
}

/** One side may be short only while the other is not. */
export const minFootprintSide = (otherSide: number) =>
  otherSide >= shortestLongerSide ? shortestSide : shortestLongerSide

export function resizeFootprint(
  plan: FootprintPlan,
  side: FootprintSide,
  wanted: number,
): FootprintPlan {
  const sides = footprintSides(plan)
  const other = side === 'width' ? sides.length : sides.width
  const stepped = Math.round(wanted / sideStep) * sideStep
  const metres = Math.min(longestSide, Math.max(minFootprintSide(other), stepped))
  return withSides(plan.center, { ...sides, [side]: metres }, plan)
}

export function footprintRoundGolf(box: GeoBounds, replaced?: CanvasPlan | null): FootprintPlan {
  const center = roundedPlace(middleOf(box))
  const sideOver = (span: number) => {
    // Rounding noise in the degrees must not add another hundred metres to an exact multiple.
    const steps = Math.ceil((span + groundRoundGolf) / sideStep - 1e-6)
    return Math.min(longestSide, steps * sideStep)
  }
  let width = sideOver((box.maxLon - box.minLon) * heldMetresPerLonDegree(center.lat))
  let length = sideOver((box.maxLat - box.minLat) * metresPerDegree)
  if (Math.max(width, length) < shortestLongerSide) {
    if (width >= length) width = shortestLongerSide
    else length = shortestLongerSide
  }
  const sides = { width: Math.max(shortestSide, width), length: Math.max(shortestSide, length) }
  return withSides(center, sides, replaced)
}

type Features = readonly CourseGeometry['features'][number][]
type Geometry = Parameters<typeof geometryBounds>[0]

const boundsOf = (features: Features): GeoBounds | null =>
  boxUnion(features.flatMap(({ geometry }) => geometryBounds(geometry as Geometry) ?? []))

/** Round the holes or, where none are mapped, round everything else that is. */
export function golfBounds(features: Features): GeoBounds | null {
  const kindOf = ({ properties }: Features[number]) => properties?.kind
  return (
    boundsOf(features.filter(feature => kindOf(feature) === 'hole')) ??
    boundsOf(features.filter(feature => kindOf(feature) !== 'course'))
  )
}

/** Round the golf on the map, and the tees and pins of holes that it doesn't have. */
export function fitFootprintToGolf(
  features: Features,
  replaced?: CanvasPlan | null,
  holes: readonly Pick<LayoutHole, 'holeNumber' | 'elements'>[] = [],
): FootprintPlan | null {
  // A hole that is only on the card is among them, without a line.
  const lines = features.filter(one => one.properties?.kind === 'hole' && boundsOf([one]))
  const mapped = new Set(lines.map(({ properties }) => Number(properties?.ref)))
  const coordinates = holes
    .filter(({ holeNumber }) => !mapped.has(holeNumber))
    .flatMap(({ elements }) => elements.map(({ lon, lat }) => [lon, lat]))
  const boxes = [golfBounds(features), geometryBounds({ type: 'LineString', coordinates })]
  const box = boxUnion(boxes.flatMap(found => found ?? []))
  return box && footprintRoundGolf(box, replaced)
}

const sameDegrees = (a: number, b: number) => Math.abs(a - b) < 1e-7
const sameCentre = ({ center: a }: CanvasPlan, { center: b }: CanvasPlan) =>
  sameDegrees(a.lat, b.lat) && sameDegrees(a.lon, b.lon)

export function sameSides(a: FootprintPlan, b: FootprintPlan): boolean {
  const [one, other] = [footprintSides(a), footprintSides(b)]
  return one.width === other.width && one.length === other.length
}

export const samePlan = (a: FootprintPlan, b: FootprintPlan) =>
  sameCentre(a, b) && sameSides(a, b) && a.outerMeters === b.outerMeters

/** Whether the same terrain serves both. */
export const sameSquarePlan = (a: CanvasPlan, b: CanvasPlan) =>
  sameCentre(a, b) && a.innerMeters === b.innerMeters && a.outerMeters === b.outerMeters

export function matchesFit(plan: FootprintPlan, fit: FootprintPlan): boolean {
  const north = Math.abs(plan.center.lat - fit.center.lat) * metresPerDegree
  const east = Math.abs(plan.center.lon - fit.center.lon) * heldMetresPerLonDegree(plan.center.lat)
  return north < 1 && east < 1 && sameSides(plan, fit)
}

export function canvasChange(plan: FootprintPlan, stored: FootprintPlan | null): CanvasChange {
  const fields = (of: FootprintPlan) => {
    const { width, length } = footprintSides(of)
    return {
      centerLat: of.center.lat,
      centerLon: of.center.lon,
      innerMeters: of.innerMeters,
      outerMeters: of.outerMeters,
      widthMeters: width,
      lengthMeters: length,
    }
  }
  const nothing = {
    centerLat: null,
    centerLon: null,
    innerMeters: null,
    outerMeters: null,
    widthMeters: null,
    lengthMeters: null,
  }
  return { op: 'canvas', ...fields(plan), from: stored ? fields(stored) : nothing }
}

export function planOfCanvasOp(change: CanvasChange): FootprintPlan {
  const { centerLat: lat, centerLon: lon, innerMeters, outerMeters } = change
  const { widthMeters, lengthMeters } = change
  return {
    center: { lat, lon },
    innerMeters,
    outerMeters,
    ...(widthMeters && { widthMeters, lengthMeters: lengthMeters ?? innerMeters }),
  }
}
