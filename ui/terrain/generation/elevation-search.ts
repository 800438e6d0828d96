/** Elevation data and reference systems, as the server's terrain service finds them. */
import { squareAround } from '../../../course/catalogs/canvas-plan'
import { terrainSearchEndpoints } from '../../../server/terrain-search'
import type { ElevationSourceGroup, OsmCourseType } from '../../../server/types/directory'
import type { OsmCourseElevation } from '../../../server/types/osm'
import type { LatLon } from '../../../server/types/place'
import { ApiError, publicRequest } from '../../frame/api/request'
import { osmApi } from '../../frame/api/server'
import { getSession } from '../../frame/session'

/** A login is sent along where there is one. */
const search = (what: string, signal?: AbortSignal) =>
  terrainSearchEndpoints({
    async optionalAuthRequest(path, options) {
      const token = getSession()?.tokens.accessToken
      try {
        return await publicRequest(path, { ...options, token, signal })
      } catch (error) {
        if (error instanceof ApiError) throw new Error(`${what} search failed: ${error.status}`)
        throw error
      }
    },
  })

export const searchCrs = (text: string) => search('CRS').searchCrs(text)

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
    const answer = await search('LiDAR', signal).searchLidar(polygon, `${lon},${lat}`)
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
