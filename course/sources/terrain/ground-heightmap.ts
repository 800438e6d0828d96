import { makeCanvasUnprojector } from '../../geometry/canvas-projection'
import type { Point } from '../../geometry/point'
import type { CanvasHeightmap } from './canvas-heightmap'
import { makeCanvasHeightmap } from './canvas-heightmap'
import { readRawHeightmap } from './heightmap16'
import { inflateTile } from './inflate-tile'
import { coarsestTerrainLevel, type TerrainTileKey, terrainCellSizeM } from './terrain-grid'
import {
  type EncodedTerrainTile,
  largestTerrainPayload,
  type TerrainTileCodec,
} from './terrain-tile'
import { TerrainTileSet } from './terrain-tile-set'

/**
 * What a course's ground is made from: its raw inner heightmap or its terrain tiles. These stay
 * encoded, since pages send them to a worker.
 */
export type CourseGround = { raw: Uint8Array | ArrayBuffer } | { tiles: EncodedTerrainTile[] }

interface CanvasFrame {
  center: Point
  canvasSize: number
  outputCrs?: string | null
}

interface RawFrame {
  minMaxInner?: { sizeMeters: number; minMeters: number; maxMeters: number } | null
}

export function heightmapFromTiles(
  set: TerrainTileSet,
  tiles: readonly { key: TerrainTileKey }[],
  { center, canvasSize, outputCrs }: CanvasFrame,
): CanvasHeightmap {
  const finest = Math.min(coarsestTerrainLevel, ...tiles.map(tile => tile.key.level))
  const unproject = makeCanvasUnprojector({ center, outputCrs }, canvasSize)
  return makeCanvasHeightmap(set, unproject, canvasSize, terrainCellSizeM(finest))
}

export function groundHeightmap(
  ground: CourseGround,
  input: CanvasFrame & RawFrame,
): CanvasHeightmap | undefined {
  if ('raw' in ground) {
    if (!input.minMaxInner) return undefined
    const { sizeMeters, minMeters, maxMeters } = input.minMaxInner
    return readRawHeightmap(ground.raw, { canvasSizeMeters: sizeMeters, minMeters, maxMeters })
  }
  if (ground.tiles.length === 0) return undefined
  return heightmapFromTiles(
    TerrainTileSet.ofEncoded(ground.tiles, levelIfDamaged),
    ground.tiles,
    input,
  )
}

/** A course is shown even where a tile of its ground can't be read. */
const levelIfDamaged: TerrainTileCodec = {
  decompress(bytes, length) {
    try {
      const payload = inflateTile.decompress(bytes, length)
      if (payload.length === length) return payload
    } catch {}
    console.warn('[terrain] a damaged tile is taken as level')
    return new Uint8Array(Math.min(length, largestTerrainPayload))
  },
}
