/**
 * The scene of a map: Web Mercator, with the map's origin at (0, 0), so that its numbers stay
 * small enough for a drawing. x grows east and y grows south.
 */
import type { Point } from '../../course/geometry/point'
import type { LatLon } from '../../server/types/place'

export const sceneScale = 2 ** 22
const equatorMetres = 40075016.686
const highestLatitude = 85.05112877980659
const radians = Math.PI / 180

/** Into the square from (0, 0) to (1, 1) that holds the whole world. */
export function lonLatToMercator({ lon, lat }: LatLon): Point {
  const held = Math.min(highestLatitude, Math.max(-highestLatitude, lat)) * radians
  const y = 0.5 - Math.log(Math.tan(Math.PI / 4 + held / 2)) / (2 * Math.PI)
  return [(lon + 180) / 360, Math.min(1, Math.max(0, y))]
}

export function mercatorToLonLat(x: number, y: number): LatLon {
  return { lon: 360 * x - 180, lat: Math.atan(Math.sinh(Math.PI * (1 - 2 * y))) / radians }
}

/** The way east on the unit square, or west where that is shorter: over the date line, too. */
export const eastwards = (from: number, to: number) => to - from - Math.round(to - from)

export function lonLatToScene(point: LatLon, origin: LatLon): Point {
  const [x, y] = lonLatToMercator(point)
  const [originX, originY] = lonLatToMercator(origin)
  return [eastwards(originX, x) * sceneScale, (y - originY) * sceneScale]
}

export function sceneToLonLat(x: number, y: number, origin: LatLon): LatLon {
  const [originX, originY] = lonLatToMercator(origin)
  const east = originX + x / sceneScale
  const isInWorld = east >= 0 && east <= 1
  return mercatorToLonLat(isInWorld ? east : east - Math.floor(east), originY + y / sceneScale)
}

/** The length of one metre on the ground. */
export function sceneUnitsPerMetre(lat: number): number {
  return sceneScale / (equatorMetres * Math.cos(lat * radians))
}
