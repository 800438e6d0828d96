/** The areas that players fill with trees, in degrees. */
import type { Point, Ring } from '../geometry/point'
import { pointInRing } from '../geometry/point-in-ring'
import { noPlantingObstacles } from '../sources/trees/planting-obstacles'
import { plantingPoints } from '../sources/trees/planting-points'

/** An outer ring and its holes; all are closed. */
export type AreaPolygon = readonly Ring[]

export function insideAreaPolygon(
  polygons: readonly AreaPolygon[],
  lon: number,
  lat: number,
): boolean {
  const isInside = (ring: Ring) => pointInRing([lon, lat], ring)
  return polygons.some(([outer, ...holes]) => outer && isInside(outer) && !holes.some(isInside))
}

const metresPerDegree = 111_320

/** Where the trees of an area stand: always the same for the same outline and spacing. */
export function sampleAreaPoints(polygons: readonly AreaPolygon[], spacingM: number): Point[] {
  const first = polygons.find(([outer]) => outer?.[0])?.[0]?.[0]
  if (!first) return []
  const eastScale = metresPerDegree * Math.cos((first[1] * Math.PI) / 180)
  const toMetres = ([lon, lat]: Point): Point => [lon * eastScale, lat * metresPerDegree]
  return polygons.flatMap(([outer, ...holes]) =>
    outer
      ? plantingPoints(outer.slice(0, -1).map(toMetres), spacingM, {
          ...noPlantingObstacles,
          areas: holes.map(hole => hole.map(toMetres)),
        }).map(([x, y]): Point => [x / eastScale, y / metresPerDegree])
      : [],
  )
}
