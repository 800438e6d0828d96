/** The ground that a course is built on, stored or estimated. */
import {
  boxUnion,
  type CanvasPlan,
  canvasPlanFor,
  type GeoBox,
  squareAround,
} from '../../../course/catalogs/canvas-plan'
import { geometryBounds } from '../../../course/geometry/geometry-bounds'
import type { CourseGeometry, Footprint } from '../../../server/types/directory'
import type { NearbyCourse } from '../../../server/types/osm'
import type { Bounds, LatLon } from '../../../server/types/place'
import type { CoursePick } from '../directory/course-pick'

const guessedSideM = 1200

export const geoBoxOf = ({ south, west, north, east }: Bounds): GeoBox => ({
  minLat: south,
  minLon: west,
  maxLat: north,
  maxLon: east,
})

export function boxAround(center: LatLon, sideM: number): GeoBox {
  const [southWest, , northEast] = squareAround(center, sideM)
  const [minLon, minLat] = southWest!
  const [maxLon, maxLat] = northEast!
  return { minLat, minLon, maxLat, maxLon }
}

export function courseCanvas(
  { lat, lon }: Pick<CoursePick, 'lat' | 'lon'>,
  footprint: Footprint | null,
  geometry: Pick<CourseGeometry, 'features' | 'bounds'> | null,
  identity: NearbyCourse | null,
): CanvasPlan | null {
  if (footprint) {
    const { center, innerMeters, outerMeters } = footprint
    return { center, innerMeters, outerMeters, clipped: false }
  }
  const known = [geometry?.bounds, identity?.bounds].flatMap(box => (box ? geoBoxOf(box) : []))
  const drawn = (geometry?.features ?? []).flatMap(
    feature => geometryBounds(feature.geometry as Parameters<typeof geometryBounds>[0]) ?? [],
  )
  const position = identity?.center ?? (lat !== null && lon !== null ? { lat, lon } : null)
  const box = boxUnion([...drawn, ...known]) ?? (position && boxAround(position, guessedSideM))
  return box && canvasPlanFor(box)
}

export function canvasText({ innerMeters, outerMeters }: CanvasPlan, footprint: Footprint | null) {
  return `${innerMeters} m inner, ${outerMeters} m outer · ${originText(footprint)}`
}

function originText(footprint: Footprint | null): string {
  if (!footprint) return 'estimated here — no stored footprint yet'
  if (footprint.source === 'manual') return 'stored footprint (set by hand)'
  return footprint.source === 'holes'
    ? "stored footprint (derived from this course's routed holes)"
    : 'stored footprint (derived from the course polygon — routing incomplete)'
}
