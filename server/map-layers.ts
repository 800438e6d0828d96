import type { GeoBox } from '../bridge/types/map-data'
import { path, query } from './address'
import type { ServerClient } from './server-client'
import type { CrownContribution, MapRock, TreeArea, TreeBlock, TreeStore } from './types/map-layers'

const course = (courseId: string) => path`/api/map-layers/courses/${courseId}`

const inBox = ({ minLon, minLat, maxLon, maxLat }: GeoBox) =>
  query({ minLon, minLat, maxLon, maxLat })

export const mapLayersEndpoints = ({ signedIn }: ServerClient) => ({
  treeBlock: (courseId: string, blockY: number, blockX: number) =>
    signedIn.get<TreeBlock>(`${course(courseId)}/tree-tiles${query({ blockY, blockX })}`),

  treeAreas: (courseId: string, box: GeoBox) =>
    signedIn.get<{ areas: TreeArea[] }>(`${course(courseId)}/tree-areas${inBox(box)}`),

  rocks: (courseId: string, box: GeoBox) =>
    signedIn.get<{ rocks: MapRock[] }>(`${course(courseId)}/rocks${inBox(box)}`),

  treeStore: (courseId: string) => signedIn.get<TreeStore>(`${course(courseId)}/trees/store`),

  contributeCrowns: (courseId: string, record: CrownContribution) =>
    signedIn.post(`${course(courseId)}/trees/store`, record),
})
