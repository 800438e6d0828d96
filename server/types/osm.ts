import type { CourseGeometry, ElevationSourceGroup, OsmCourseType } from './directory'
import type { Bounds, LatLon } from './place'

export type GolfCourseQuery = {
  lat: number
  lon: number
  radiusKm?: number
  name?: string
  limit?: number
}

/** A golf course of OpenStreetMap near a searched point. */
export type NearbyCourse = {
  osmType: OsmCourseType
  osmId: number
  /** The id of a relation; the negated id of a way. */
  identityId: number
  name: string
  center: LatLon
  bounds: Bounds | null
  holesMapped: number
  distanceM: number
  similarity: number
}

/** `indexed` tells whether the server has an index of golf courses at all. */
export type NearbyCourses = { indexed: boolean; items: NearbyCourse[] }

export type OsmCourseElevation = {
  groups: ElevationSourceGroup[]
  cached: boolean
  stale: boolean
  searchedAt: string | null
}

export type OsmCourseGeometry = CourseGeometry
