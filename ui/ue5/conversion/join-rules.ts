/** What the maps of a joining show: which area, how many shapes of which change, and their paths. */

import { surfacePalette } from '../../../course/catalogs/surfaces/surface-palette'
import { metresPerLonDegree, roughMetresPerLatDegree } from '../../../course/geometry/degree-length'
import type { Projector } from '../../../course/geometry/point'
import type {
  DesignVersions,
  JoinHole,
  JoinMap,
  TreeSpot,
  WorldMap,
} from '../../../server/types/directory-ue5'
import type { LonLat, Ring } from '../../../server/types/place'
import type { RoutedHole } from '../../course-map/hole-routes'
import { type JoinChange, joinChanges, treeAreaColour } from './join-tables'

/**
 * A centre in degrees with a reach in metres. The reach is half the longer side plus the margin,
 * not the distance to a corner.
 */
export type MapArea = { lon: number; lat: number; radiusM: number }

/** The area that holds all points, with some room round it; null without points. */
export function areaAround(points: LonLat[], marginM: number): MapArea | null {
  if (points.length === 0) return null
  const [west, east] = rangeOf(points.map(([lon]) => lon))
  const [south, north] = rangeOf(points.map(([, lat]) => lat))
  const lat = (south + north) / 2
  // A degree of longitude gets shorter away from the equator, so the width is measured at the
  // middle latitude.
  const halfWidth = ((east - west) / 2) * metresPerLonDegree(lat)
  const halfHeight = ((north - south) / 2) * roughMetresPerLatDegree
  // The margin also gives a single point an area: both halves are 0 there, and the radius is the
  // margin itself.
  return { lon: (west + east) / 2, lat, radiusM: Math.max(halfWidth, halfHeight) + marginM }
}

/** A course has more points than a call takes arguments. */
function rangeOf(values: number[]): [number, number] {
  // Needs at least one value, which areaAround makes sure of before it calls.
  let [low, high] = [values[0]!, values[0]!]
  for (const value of values) {
    if (value < low) low = value
    if (value > high) high = value
  }
  return [low, high]
}

const courseMargin = 120
const changeMargin = 40

/**
 * Both layouts count, so the frame fits the holes as they are now and as they will be. Shapes
 * decide only if neither layout has a tee or pin.
 */
export function courseArea({ holes, shapes }: JoinMap): MapArea | null {
  const played = [...holes.now, ...holes.after].flatMap(({ tees, pins }) => [...tees, ...pins])
  const points = played.length > 0 ? played : shapes.flatMap(({ rings }) => rings.flat())
  return areaAround(points, courseMargin)
}

export function realWorldArea(
  { features }: WorldMap,
  holes: readonly RoutedHole[],
): MapArea | null {
  // Elements of any kind count here, not just tees and pins; the map's features are the fallback.
  const played = holes.flatMap(({ elements }) => elements.map(({ lon, lat }): LonLat => [lon, lat]))
  const points = played.length > 0 ? played : features.flatMap(({ rings }) => rings.flat())
  return areaAround(points, courseMargin)
}

/**
 * Takes in the former outlines as well as the new ones, so a shape that moved or shrank is in view
 * before and after. Null when there are no shapes.
 */
export const changedArea = (shapes: JoinMap['shapes']) =>
  areaAround(
    shapes.flatMap(({ rings, was = [] }) => [...rings, ...was].flat()),
    changeMargin,
  )

/**
 * Tees come before pins among the elements, and each keeps its order from the hole.
 */
export const holeForMap = ({ number, par, tees, pins }: JoinHole) => ({
  holeNumber: number,
  par,
  elements: [
    ...tees.map(([lon, lat]) => ({ kind: 'teeBox' as const, lon, lat })),
    ...pins.map(([lon, lat]) => ({ kind: 'pin' as const, lon, lat })),
  ],
})

export function countChanges({ shapes }: JoinMap): Record<JoinChange, number> {
  // Starting every change at 0 lets the loop add to it, and makes changes that no shape has show
  // up as 0. The keys keep the order of joinChanges.
  const counts = Object.fromEntries(Object.keys(joinChanges).map(change => [change, 0])) as Record<
    JoinChange,
    number
  >
  for (const { change } of shapes) counts[change]++
  return counts
}

export const worldSurfaceColour = (surface: string) =>
  surface === 'tree_area' ? treeAreaColour : (surfacePalette.get(surface) ?? '#aaaaaa')

/** As SVG path data. */
export const ringsPath = (rings: Ring[], project: Projector): string =>
  rings
    .filter(ring => ring.length >= 3)
    .map(ring => {
      const points = ring.map(([lon, lat]) => {
        const [x, y] = project(lon, lat)
        return `${x.toFixed(2)} ${y.toFixed(2)}`
      })
      // Z draws the last side, so a ring need not repeat its first point. All rings end up in one
      // path.
      return `M${points.join('L')}Z`
    })
    .join('')

/** One circle for each crown, as SVG path data. */
export const treeCirclesPath = (
  trees: TreeSpot[],
  project: Projector,
  pxPerMetre: number,
  minRadius: number,
): string =>
  trees
    .map(([lon, lat, crown]) => {
      const [x, y] = project(lon, lat)
      // The crown is a diameter in metres. Small crowns on a map zoomed far out are held at
      // minRadius so that they stay visible.
      const radius = Math.max((crown / 2) * pxPerMetre, minRadius)
      const [r, across] = [radius.toFixed(2), (radius * 2).toFixed(2)]
      // SVG leaves out an arc that ends where it starts, so the circle is two half turns: from its
      // left edge across to the right, and back.
      return `M${(x - radius).toFixed(2)} ${y.toFixed(2)}a${r} ${r} 0 1 0 ${across} 0a${r} ${r} 0 1 0 -${across} 0`
    })
    .join('')

/**
 * Day and wording follow the time zone and language of whoever looks at it.
 */
export const formatVersionDay = (at: string) =>
  new Date(at).toLocaleDateString(undefined, { day: 'numeric', month: 'short', year: 'numeric' })

export function designVersionLine(version: DesignVersions['versions'][number]): string {
  const { versionNumber, at, holesLaidOut, shapes, lastImport } = version
  // Parts that are null or false drop out in the filter. A count of 0 stays, since it is tested
  // against null and gives "0 holes laid out".
  return [
    `Version ${versionNumber}`,
    formatVersionDay(at),
    holesLaidOut !== null && `${holesLaidOut} hole${holesLaidOut === 1 ? '' : 's'} laid out`,
    shapes !== null && `${shapes.toLocaleString()} shapes`,
    lastImport && 'what your UE5 course plays',
  ]
    .filter(Boolean)
    .join(' · ')
}
