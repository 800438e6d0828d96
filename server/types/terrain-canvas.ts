/** The canvas that a course's terrain was built on, with its pictures. */
import type { CanvasFit } from '../../course/geometry/canvas-fit'

export type ImageryKey = 'googleInner' | 'googleOuter' | 'bingInner' | 'bingOuter'

/** Metres east and north. */
export type MetreOffset = { x: number; y: number }

/** A tile's bytes within a larger file. */
export type PackedTile = { pack: string; offset: number; length: number; hash: string }

export type TerrainCanvas = {
  buildId: string
  fit: CanvasFit
  canvasSizeMeters: number
  outerSizeMeters?: number
  /** The heights that the raw heightmap's least and greatest values stand for. */
  minMeters: number
  maxMeters: number
  rawHeightmap: string | null
  hillshade: string | null
  terrainTiles?: { tiles: PackedTile[] }
  satellite: Record<ImageryKey, string | null>
  /** As players aligned the pictures. */
  overlayOffsets: Partial<Record<ImageryKey, MetreOffset>>
  /** As the server found them, for pictures that nobody aligned. */
  measured: { google?: MetreOffset; bing?: MetreOffset }
}
