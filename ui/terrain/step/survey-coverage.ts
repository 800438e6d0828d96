/** What lies within a footprint, and what does not. */
import { longitudeNear } from '../../../course/geometry/date-line'
import { metresPerDegree } from '../../../course/geometry/degree-length'
import { geometryBounds } from '../../../course/geometry/geometry-bounds'
import type { CourseGeometry, ElevationSourceGroup } from '../../../server/types/directory'
import type { CanvasPlan, Ring } from '../../../server/types/place'
import { datasetOutline } from '../generation/import-elevation-files'

export const surveyOutlines = (group: ElevationSourceGroup | undefined): Ring[] =>
  group?.items.flatMap(item => {
    const ring = datasetOutline(item)
    return ring ? [ring] : []
  }) ?? []

function halfSides({ center, innerMeters }: CanvasPlan, leastCosine: number) {
  const lat = innerMeters / 2 / metresPerDegree
  return { lat, lon: lat / Math.max(leastCosine, Math.cos((center.lat * Math.PI) / 180)) }
}

/** Whether some of the footprint's square lies beyond the surveys; without outlines none does. */
export function isOffSurveys(plan: CanvasPlan, outlines: readonly Ring[]): boolean {
  const bounds = geometryBounds({ type: 'Polygon', coordinates: outlines })
  if (!bounds) return false
  const { lat } = plan.center
  const lon = longitudeNear(plan.center.lon, (bounds.minLon + bounds.maxLon) / 2)
  const half = halfSides(plan, 0.05)
  return (
    lat - half.lat < bounds.minLat ||
    lat + half.lat > bounds.maxLat ||
    lon - half.lon < bounds.minLon ||
    lon + half.lon > bounds.maxLon
  )
}

/** Of the player's own files, which no new search finds elsewhere. */
export const ownFilesFallShort =
  "Your files don't cover the footprint's whole square. Import others, or choose another survey."

/** Terrain is built for the whole square, also where the footprint is narrower. */
export function holesOutsideFootprint(
  plan: CanvasPlan,
  features: readonly CourseGeometry['features'][number][],
): number {
  const { lat, lon } = plan.center
  const half = halfSides(plan, 0.1)
  return features.filter(({ geometry, properties }) => {
    const bounds =
      properties?.kind === 'hole' &&
      geometryBounds(geometry as Parameters<typeof geometryBounds>[0])
    if (!bounds) return false
    const centre = longitudeNear(lon, bounds.minLon)
    return (
      lat - bounds.minLat > half.lat ||
      bounds.maxLat - lat > half.lat ||
      centre - bounds.minLon > half.lon ||
      bounds.maxLon - centre > half.lon
    )
  }).length
}
