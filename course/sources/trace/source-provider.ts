/** Where a course trace reads from. An operation that is missing skips its stage. */
import type { GolfShape } from '../golf/golf-shape'
import type { MapRows } from '../map/layer-sources'
import type { EncodedTerrainTile, TerrainTileCodec } from '../terrain/terrain-tile'
import type { TreeTileRow } from '../trees/tree-tile-row'
import type { ParkingTierRow, RockRow } from './trace-input'

/** In longitude and latitude. */
export type LonLatBox = { minLon: number; minLat: number; maxLon: number; maxLat: number }

/** A boulder has no kind. */
export type StoredRock = Omit<RockRow, 'kind'> & { kind?: string; id?: string }

export type SourceProvider = {
  /** Null when there are no rows. */
  getOsmContext: (box: LonLatBox) => Promise<MapRows | null>
  /** An empty list means that the course has no surfaces; null leaves them to the map. */
  getGolfShapes?: (box: LonLatBox) => Promise<GolfShape[] | null>
  getRocks?: (directoryId: string, box: LonLatBox) => Promise<StoredRock[]>
  getTreeTiles?: (box: LonLatBox) => Promise<TreeTileRow[]>
  getTreeStores?: (box: LonLatBox) => Promise<unknown[]>
  getTerrainTiles?: (
    directoryId: string,
    box: LonLatBox,
    horizonBox?: LonLatBox,
  ) => Promise<EncodedTerrainTile[]>
  getParkingTiers?: (box: LonLatBox) => Promise<ParkingTierRow[]>
  fetchBinary?: (url: string) => Promise<Uint8Array | ArrayBuffer>
  terrainCompression?: TerrainTileCodec
}
