import { type CanvasFit, canvasToLonLatOf } from '../../geometry/canvas-fit'
import { encodeHeightmapRows } from './heightmap16'
import { inflateTile } from './inflate-tile'
import type { EncodedTerrainTile } from './terrain-tile'
import { TerrainTileSet } from './terrain-tile-set'

export interface TiledCanvas {
  tiles: EncodedTerrainTile[]
  fit: CanvasFit
  canvasSizeMeters: number
  /** Of its heightmap, in samples. */
  side: number
}

/** The heightmap of a canvas from its terrain tiles, with a pause after each row. */
export function canvasHeightRows({ tiles, fit, canvasSizeMeters, side }: TiledCanvas) {
  const set = TerrainTileSet.ofEncoded(tiles, inflateTile)
  return encodeHeightmapRows(set, canvasToLonLatOf(fit), canvasSizeMeters, side)
}
