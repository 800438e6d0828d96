/** Places on the globe, in degrees, as the server's records name them. */
import type { LatLon } from '../../course/geometry/point'

export type { LatLon }
export type LonLat = [lon: number, lat: number]
export type Ring = LonLat[]
export type Bounds = { south: number; west: number; north: number; east: number }

/** The squares round a course's centre that terrain is built for. */
export type CanvasPlan = { center: LatLon; innerMeters: number; outerMeters: number }
