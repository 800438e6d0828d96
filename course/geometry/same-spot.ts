import type { LatLon } from './point'

/** In degrees; some ten centimetres. */
const tolerance = 0.000001

export const sameSpot = (a: LatLon, b: LatLon): boolean =>
  Math.abs(a.lon - b.lon) < tolerance && Math.abs(a.lat - b.lat) < tolerance
