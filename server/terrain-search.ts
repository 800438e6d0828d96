import type { CrsRecord } from '../bridge/types/terrain'
import { query } from './address'
import type { Requests } from './server-client'
import type { ElevationSourceGroup } from './types/directory'
import type { OsmCourseElevation } from './types/osm'

export type SegmentRequest = {
  /** A PNG picture. */
  imageBase64: string
  /** Places in the picture, in pixels; label 1 lies inside the wanted region. */
  points: { x: number; y: number; label: number }[]
}

/** What the terrain service finds. It answers to everyone. */
export const terrainSearchEndpoints = ({
  optionalAuthRequest: send,
}: Pick<Requests, 'optionalAuthRequest'>) => ({
  searchCrs: (text: string) =>
    send<{ results: CrsRecord[] }>(`/api/terrain/crs/search${query({ query: text })}`),

  /** `polygon` lists its corners, "lon lat" each. */
  searchLidar: (polygon: string, center: string) =>
    send<ElevationSourceGroup[] | Partial<OsmCourseElevation>>(
      `/api/terrain/lidar/search${query({ polygon, center })}`,
    ),

  /** The region of a picture at the points: the address of a mask picture. */
  segment: (request: SegmentRequest) =>
    send<{ mask: string }>('/api/terrain/segment', { method: 'POST', body: request }),
})
