/** Where Web Mercator tiles lie on the ground and on a course's canvas. */
import type { Projector } from '../../course/geometry/point'

export type TileKey = { z: number; x: number; y: number }

const tileLongitude = (x: number, z: number) => (x / 2 ** z) * 360 - 180

/** The latitude of the upper edge of a row. */
function tileLatitude(y: number, z: number): number {
  return (Math.atan(Math.sinh(Math.PI * (1 - (2 * y) / 2 ** z))) * 180) / Math.PI
}

export function tileBounds({ z, x, y }: TileKey) {
  return {
    minLon: tileLongitude(x, z),
    maxLon: tileLongitude(x + 1, z),
    minLat: tileLatitude(y + 1, z),
    maxLat: tileLatitude(y, z),
  }
}

/** The north-west corner, then the way from it to the north-east and to the south-west corner. */
export type TileAffine = [x0: number, y0: number, ax: number, ay: number, bx: number, by: number]

export function tileAffine(tile: TileKey, toCanvas: Projector): TileAffine {
  const { minLon, maxLon, minLat, maxLat } = tileBounds(tile)
  const [x0, y0] = toCanvas(minLon, maxLat)
  const [eastX, eastY] = toCanvas(maxLon, maxLat)
  const [southX, southY] = toCanvas(minLon, minLat)
  return [x0, y0, eastX - x0, eastY - y0, southX - x0, southY - y0]
}
