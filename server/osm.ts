import type { GeoBox } from '../bridge/types/map-data'
import { path, query } from './address'
import type { ServerClient } from './server-client'
import type { OsmCourseType } from './types/directory'
import type {
  GolfCourseQuery,
  NearbyCourses,
  OsmCourseElevation,
  OsmCourseGeometry,
} from './types/osm'

const golfCourse = (osmType: OsmCourseType, osmId: number | string) =>
  path`/api/osm/golf-courses/${osmType}/${osmId}`

export const osmEndpoints = ({ signedIn }: ServerClient) => ({
  searchGolfCourses: ({ lat, lon, radiusKm, name, limit }: GolfCourseQuery) =>
    signedIn.get<NearbyCourses>(
      `/api/osm/golf-courses${query({ lat, lon, radiusKm, name: name || null, limit })}`,
    ),

  getGolfCourseGeometry: (
    osmType: OsmCourseType,
    osmId: number | string,
    { directoryId }: { directoryId?: string | null } = {},
  ) =>
    signedIn.get<OsmCourseGeometry>(
      `${golfCourse(osmType, osmId)}/geometry${query({ directoryId: directoryId || null })}`,
    ),

  getCourseElevation: (
    osmType: OsmCourseType,
    osmId: number | string,
    { refresh = false }: { refresh?: boolean } = {},
  ) =>
    signedIn.get<OsmCourseElevation>(
      `${golfCourse(osmType, osmId)}/elevation${query({ refresh: refresh ? 1 : null })}`,
    ),

  getContext: ({ minLon, minLat, maxLon, maxLat }: GeoBox, layers: string[] = []) =>
    signedIn.get(
      `/api/osm/context${query({
        minLon,
        minLat,
        maxLon,
        maxLat,
        layers: layers.length > 0 ? layers : null,
      })}`,
    ),
})
