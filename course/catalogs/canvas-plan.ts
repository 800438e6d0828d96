/** The square of ground a course's terrain covers, planned from the course's bounding box. */

import { longitudeNear } from '../geometry/date-line'
import { heldMetresPerLonDegree, metresPerDegree } from '../geometry/degree-length'

/** In degrees. */
export interface GeoBox {
  minLat: number
  minLon: number
  maxLat: number
  maxLon: number
}

export interface GeoPoint {
  lat: number
  lon: number
}

export interface CanvasPlan {
  center: GeoPoint
  innerMeters: number
  outerMeters: number
  clipped: boolean
}

/** Metres per sample that every terrain build and imagery fetch asks for. */
export const terrainResolution = { inner: 0.5, outer: 1 } as const

export const middleOf = ({ minLat, minLon, maxLat, maxLon }: GeoBox): GeoPoint => ({
  lat: (minLat + maxLat) / 2,
  lon: longitudeNear((minLon + maxLon) / 2, 0),
})

export function canvasPlanFor(box: GeoBox): CanvasPlan {
  const center = middleOf(box)
  const height = (box.maxLat - box.minLat) * metresPerDegree
  const width = (box.maxLon - box.minLon) * heldMetresPerLonDegree(center.lat)
  // Rounding noise in the degrees must not add another hundred metres to an exact multiple.
  const hundreds = Math.ceil((Math.max(height, width) + 300) / 100 - 1e-6)
  const innerMeters = Math.max(800, hundreds * 100)
  return { center, innerMeters, outerMeters: innerMeters + 1500, clipped: false }
}

/** Closed, from the south-west corner eastward; each point is longitude, latitude. */
export function rectangleAround(
  { lat, lon }: GeoPoint,
  widthM: number,
  heightM: number,
): [lon: number, lat: number][] {
  const halfWidth = widthM / 2 / heldMetresPerLonDegree(lat)
  const halfHeight = heightM / 2 / metresPerDegree
  const southWest: [number, number] = [lon - halfWidth, lat - halfHeight]
  return [
    southWest,
    [lon + halfWidth, lat - halfHeight],
    [lon + halfWidth, lat + halfHeight],
    [lon - halfWidth, lat + halfHeight],
    [...southWest],
  ]
}

/** With a second side, a rectangle of that height. */
export const squareAround = (center: GeoPoint, sideM: number, heightM = sideM) =>
  rectangleAround(center, sideM, heightM)

/** Boxes on both sides of the date line are joined over it. */
export function boxUnion(boxes: readonly GeoBox[]): GeoBox | null {
  const [first, ...others] = boxes
  if (!first) return null
  return others.reduce(
    (union, box) => {
      const minLon = longitudeNear(box.minLon, union.minLon)
      return {
        minLat: Math.min(union.minLat, box.minLat),
        minLon: Math.min(union.minLon, minLon),
        maxLat: Math.max(union.maxLat, box.maxLat),
        maxLon: Math.max(union.maxLon, box.maxLon + minLon - box.minLon),
      }
    },
    { ...first },
  )
}
