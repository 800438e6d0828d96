/** The areas that players fill with trees, in degrees. */
import { isInBox, openRing, ringBounds } from '../geometry/canvas-geometry'
import type { Point, Ring } from '../geometry/point'
import { pointInRing } from '../geometry/point-in-ring'
import { noPlantingObstacles } from '../sources/trees/planting-obstacles'
import { plantingPoints } from '../sources/trees/planting-points'
import { rememberedOf } from './remembered-of'

/** An outer ring and its holes, whether or not they repeat their first point. */
export type AreaPolygon = readonly Ring[]

export function insideAreaPolygon(
  polygons: readonly AreaPolygon[],
  lon: number,
  lat: number,
): boolean {
  const isInside = (ring: Ring) => isInBox([lon, lat], boxOf(ring)) && pointInRing([lon, lat], ring)
  return polygons.some(([outer, ...holes]) => outer && isInside(outer) && !holes.some(isInside))
}

/** Every tree of a course is asked about, and most lie far off. */
const boxOf = rememberedOf((ring: Ring) => ringBounds(ring))

const metresPerDegree = 111_320

/**
 * Where the trees of an area stand: always the same for the same outline and spacing. Planting takes
 * long, and is asked for again after each later edit.
 */
export const sampleAreaPoints = rememberedOf(plantArea)

function plantArea(polygons: readonly AreaPolygon[], spacingM: number): Point[] {
  const first = polygons.find(([outer]) => outer?.[0])?.[0]?.[0]
  if (!first) return []
  const eastScale = metresPerDegree * Math.cos((first[1] * Math.PI) / 180)
  const toMetres = ([lon, lat]: Point): Point => [lon * eastScale, lat * metresPerDegree]
  return polygons.flatMap(([outer, ...holes]) =>
    outer
      ? plantingPoints(openRing(outer).map(toMetres), spacingM, {
          ...noPlantingObstacles,
          areas: holes.map(hole => hole.map(toMetres)),
        }).map(([x, y]): Point => [x / eastScale, y / metresPerDegree])
      : [],
  )
}
