/** The areas that players fill with trees, in degrees. */

import { memoizePerRecord } from '../../basics/memoize-per-record'
import { openRing, ringBounds } from '../../geometry/canvas-geometry'
import { longitudeNear } from '../../geometry/date-line'
import { metresPerDegree, metresPerLonDegree } from '../../geometry/degree-length'
import type { LatLon, Point, Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { ringArea } from '../../geometry/ring-area'
import { noPlantingObstacles } from '../../sources/trees/planting-obstacles'
import { leastSpacing, plantingPoints } from '../../sources/trees/planting-points'

/** An outer ring and its holes, whether or not they repeat their first point. */
export type AreaPolygon = readonly Ring[]

/** Tells which places lie within. Made once for all trees of a course, most of which lie far off. */
export function areaTest(polygons: readonly AreaPolygon[]): (place: LatLon) => boolean {
  const tests = polygons.flatMap(([outer, ...holes]) =>
    outer ? [{ isInside: ringTest(outer), holes: holes.map(ringTest) }] : [],
  )
  return place =>
    tests.some(({ isInside, holes }) => isInside(place) && !holes.some(isIn => isIn(place)))
}

function ringTest(ring: Ring): (place: LatLon) => boolean {
  // Across the date line, an outline goes on beyond 180 degrees.
  const outline = ring.map(([lon, lat]): Point => [longitudeNear(lon, ring[0]![0]), lat])
  const { minX, maxX, minY, maxY } = ringBounds(outline)
  return ({ lon, lat }) => {
    if (lat < minY || lat > maxY) return false
    const x = longitudeNear(lon, minX)
    return x >= minX && x <= maxX && pointInRing([x, lat], outline)
  }
}

/**
 * Where the trees of an area stand: always the same for the same outline and spacing. Planting takes
 * long, and is asked for again after each later edit.
 */
export const sampleAreaPoints = memoizePerRecord(plantArea)

function plantArea(polygons: readonly AreaPolygon[], spacingM: number): Point[] {
  const { eastScale, outlines } = inMetres(polygons)
  return outlines.flatMap(([outer, ...holes]) =>
    plantingPoints(outer!, spacingM, { ...noPlantingObstacles, areas: holes }).map(
      ([x, y]): Point => [longitudeNear(x / eastScale, 0), y / metresPerDegree],
    ),
  )
}

function inMetres(polygons: readonly AreaPolygon[]) {
  const [firstLon, firstLat] = polygons.find(([outer]) => outer?.[0])?.[0]?.[0] ?? [0, 0]
  const eastScale = metresPerLonDegree(firstLat)
  const toMetres = ([lon, lat]: Point): Point => [
    longitudeNear(lon, firstLon) * eastScale,
    lat * metresPerDegree,
  ]
  const outlines = polygons.flatMap(([outer, ...holes]) =>
    outer ? [[openRing(outer).map(toMetres), ...holes.map(hole => hole.map(toMetres))]] : [],
  )
  return { eastScale, outlines }
}

const areaTreeLimit = 3000

/** Why so many trees cannot be laid at once; null when they can. */
export function tooManyTrees(polygons: readonly AreaPolygon[], spacingM: number): string | null {
  const rough = roughTreeCount(polygons, spacingM)
  const count =
    rough > 2 * areaTreeLimit
      ? Number(rough.toPrecision(2))
      : sampleAreaPoints(polygons, spacingM).length
  return count > areaTreeLimit
    ? `An area of ${count.toLocaleString()} trees: at most ${areaTreeLimit.toLocaleString()} at once, so draw a smaller one or space them wider.`
    : null
}

/** Planting goes through the whole box round an area, and would never end on an endless one. */
function roughTreeCount(polygons: readonly AreaPolygon[], spacingM: number): number {
  const treeM2 = Math.max(spacingM, leastSpacing) ** 2
  return inMetres(polygons).outlines.reduce((sum, [outer]) => {
    if (outer!.length < 3) return sum
    const { minX, minY, maxX, maxY } = ringBounds(outer!)
    const boxM2 = (maxX - minX) * (maxY - minY)
    return sum + Math.max(ringArea(outer!), boxM2 / 100) / treeM2
  }, 0)
}
