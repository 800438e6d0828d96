import type { NearbyCourse } from '../../../server/types/osm'
import { osmApi } from '../../frame/api/server'
import { failureText } from '../../frame/failure-text'

const mostResults = 5

/** Golf courses that OpenStreetMap has around a place. */
export async function findNearbyCourses(
  lat: number,
  lon: number,
  name?: string,
  radiusM = 2500,
): Promise<NearbyCourse[]> {
  const unavailable = (why: string) => new Error(`Course lookup unavailable: ${why}`)
  const { indexed, items } = await osmApi
    .searchGolfCourses({ lat, lon, radiusKm: radiusM / 1000, name, limit: mostResults })
    .catch(error => {
      throw unavailable(failureText(error, String(error)))
    })
  if (!indexed) throw unavailable('the OSM golf index has not been built on the server')
  return items
}
