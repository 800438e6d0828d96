/** What the map's data says of a course: which object it is, how its holes are numbered. */
import type { CourseGeometry, OsmCourseType } from '../../../server/types/directory'
import type { DirectoryCourse } from '../../../server/types/directory-course'
import type { NearbyCourse } from '../../../server/types/osm'
import type { CoursePick } from '../directory/course-pick'

type MapFeature = CourseGeometry['features'][number]

const ofKind = (features: readonly MapFeature[], kind: string) =>
  features.filter(({ properties }) => properties?.kind === kind)

/** Numbers that stand on more than one hole come from another course on the same ground. */
export function holeNumbering(features: readonly MapFeature[]) {
  const counts = new Map<number, number>()
  for (const { properties } of ofKind(features, 'hole')) {
    const ref = Number(properties?.ref)
    if (ref >= 1) counts.set(ref, (counts.get(ref) ?? 0) + 1)
  }
  const twice = [...counts].filter(([, count]) => count > 1).map(([ref]) => ref)
  return { numbered: counts.size, mappedTwice: twice.sort((a, b) => a - b) }
}

function parseReference(reference: unknown) {
  const [, osmType, id] = /^(way|relation)\/(\d+)/.exec(String(reference ?? '')) ?? []
  return osmType ? { osmType: osmType as OsmCourseType, osmId: Number(id) } : null
}

/** The map's own object for a course of the directory; null for one that is on no map. */
export function mappedIdentity(
  { lat, lon }: Pick<CoursePick, 'lat' | 'lon'>,
  geometry: CourseGeometry | null,
  record: Pick<DirectoryCourse, 'osm'> | null,
): NearbyCourse | null {
  if (!geometry || geometry.onPolygon === false) return null
  const { features, bounds = null } = geometry
  const outline = ofKind(features, 'course')[0]?.properties
  const object = record?.osm ?? parseReference(outline?.memberOf) ?? parseReference(outline?.id)
  if (!object) return null
  return {
    osmType: object.osmType,
    osmId: object.osmId,
    identityId: object.osmType === 'way' ? -object.osmId : object.osmId,
    name: String(outline?.name ?? ''),
    center: bounds
      ? { lat: (bounds.south + bounds.north) / 2, lon: (bounds.west + bounds.east) / 2 }
      : { lat: lat ?? 0, lon: lon ?? 0 },
    bounds,
    holesMapped: ofKind(features, 'hole').length,
    distanceM: 0,
    similarity: 1,
  }
}
