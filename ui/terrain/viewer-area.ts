import { metresPerDegree, metresPerLonDegree } from '../../course/geometry/degree-length'
import type { Bounds, LatLon } from '../../server/types/place'

/** What a map frames when it opens. */
export type ViewerArea = LatLon & { radiusM: number }

const leastRadius = 10_000

export function viewerAreaFromBounds({ south, west, north, east }: Bounds): ViewerArea {
  const lat = (south + north) / 2
  // A box whose east lies left of its west crosses the 180th meridian.
  const span = east < west ? east + 360 - west : east - west
  const lon = ((west + span / 2 + 540) % 360) - 180
  const height = ((north - south) / 2) * metresPerDegree
  const width = (span / 2) * metresPerLonDegree(lat)
  return { lat, lon, radiusM: Math.max(leastRadius, 1.1 * Math.max(height, width)) }
}

/** Where nothing tells where the player is. */
export const defaultViewerArea = viewerAreaFromBounds({
  south: 24.5,
  west: -124.8,
  north: 49.4,
  east: -66.9,
})
