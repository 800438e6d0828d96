import {
  type CourseRegion,
  gulfCoastTest,
  isCoordinate,
  regionAt,
  regionOfName,
} from '../../catalogs/trees/course-region'

/** The Gulf coast's kind of country, which Hawaii shares. */
export function isGulfCoast(lat: number, lon: number): boolean {
  return gulfCoastTest(lat, lon) || (lat < 23 && lon < -154)
}

/** By position, but a links course is one wherever it lies. */
export function plantingRegionAt(
  lat: number | null | undefined,
  lon: number | null | undefined,
  name: string | null | undefined,
): CourseRegion {
  if (!isCoordinate(lat) || !isCoordinate(lon)) return regionOfName(name)
  return /links/i.test(name ?? '') ? 'links' : regionAt(lat, lon)
}
