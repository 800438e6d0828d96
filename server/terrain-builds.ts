import { path } from './address'
import type { ServerClient } from './server-client'
import type { TilePlan, TilesEnd, TilesState } from './types/terrain-builds'

const build = (buildId: string) => path`/api/terrain/builds/${buildId}`

/** The tiles of a build that `beginTerrainBuild` of the directory has begun. */
export const terrainBuildsEndpoints = ({ signedIn }: ServerClient) => ({
  getTilePlan: (buildId: string) => signedIn.get<TilePlan>(`${build(buildId)}/tile-plan`),

  uploadTiles: (buildId: string, batch: Uint8Array<ArrayBuffer>) =>
    signedIn.post<{ stored: number }>(`${build(buildId)}/tiles`, batch),

  finishTiles: (buildId: string, record: TilesEnd) =>
    signedIn.post<TilesState>(`${build(buildId)}/tiles/finish`, record),

  getTilesState: (buildId: string) => signedIn.get<TilesState>(`${build(buildId)}/tiles/finish`),
})
