/** Elevation data and reference systems, as the server's terrain service finds them. */
import type { CrsRecord } from '../../../bridge/types/terrain'
import { squareAround } from '../../../course/catalogs/canvas-plan'
import { query } from '../../../server/address'
import type { ElevationSourceGroup } from '../../../server/types/directory'
import type { OsmCourseElevation, OsmCourseType } from '../../../server/types/osm'
import type { LatLon } from '../../../server/types/place'
import { ApiError, apiFetch } from '../../frame/api/request'
import { osmApi } from '../../frame/api/server'
import { getSession } from '../../frame/session'

/** Answers to everyone; a login is sent along where there is one. */
async function search<Answer>(what: string, address: string, signal?: AbortSignal) {
  const token = getSession()?.tokens.accessToken
  try {
    return (await apiFetch<Answer>(`/api/terrain${address}`, { token, signal })).body
  } catch (error) {
    if (error instanceof ApiError) throw new Error(`${what} search failed: ${error.status}`)
    throw error
  }
}

export const searchCrs = (text: string) =>
  search<{ results: CrsRecord[] }>('CRS', `/crs/search${query({ query: text })}`)

export type FoundElevation = { groups: ElevationSourceGroup[] } & Partial<
  Pick<OsmCourseElevation, 'cached' | 'stale' | 'searchedAt'>
>

const searchedSideM = 2000

/** Whatever fails, there are then no surveys. */
export async function lidarSearchNear(
  lat: number,
  lon: number,
  signal?: AbortSignal,
): Promise<FoundElevation> {
  const polygon = squareAround({ lat, lon }, searchedSideM)
    .map(corner => corner.join(' '))
    .join()
  try {
    const answer = await search<ElevationSourceGroup[] | Partial<FoundElevation>>(
      'LiDAR',
      `/lidar/search${query({ polygon, center: `${lon},${lat}` })}`,
      signal,
    )
    return { groups: Array.isArray(answer) ? answer : (answer.groups ?? []) }
  } catch {
    return { groups: [] }
  }
}

/** Of a course on the map; the surveys around its centre when the server knows none of its own. */
export async function courseElevationGroups(
  { osmType, osmId }: { osmType: OsmCourseType; osmId: number },
  centre: LatLon,
  signal?: AbortSignal,
): Promise<FoundElevation> {
  try {
    const found = await osmApi.getCourseElevation(osmType, osmId)
    return signal?.aborted ? { groups: [] } : found
  } catch {
    return lidarSearchNear(centre.lat, centre.lon, signal)
  }
}
