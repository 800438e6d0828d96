/** Which of an overlay's tiles show at a place and a scale. */
import { boxesMeet, ringBounds } from '../../../course/geometry/canvas-geometry'
import type { AxisBox } from '../../../course/geometry/point'
import type { ImageryTile } from '../../map/canvas-assets'
import { perRecord } from '../per-record'

export const tilePixels = 256

/**
 * Worked out from one list of tiles. Levels and entries are sorted in opposite directions, and the
 * searches below depend on it.
 */
type TileIndex = {
  /** Finest first. */
  levels: { zoom: number; metresPerPixel: number }[]
  /** Coarsest first. */
  entries: { tile: ImageryTile; box: AxisBox }[]
  rotation: number
}

export const tileBox = perRecord(({ affine }: ImageryTile): AxisBox => {
  // A corner and the two edges leading from it. All four corners count, because a turned tile's
  // box is larger than its edges.
  const [x0, y0, ux, uy, vx, vy] = affine
  return ringBounds([
    [x0, y0],
    [x0 + ux, y0 + uy],
    [x0 + vx, y0 + vy],
    [x0 + ux + vx, y0 + uy + vy],
  ])
})

const indexOf = perRecord((tiles: readonly ImageryTile[]): TileIndex => {
  // The first tile of each zoom stands for its whole level, so tiles of one zoom are taken to have
  // the same scale.
  const byZoom = new Map<number, ImageryTile>()
  for (const tile of tiles) if (!byZoom.has(tile.zoom)) byZoom.set(tile.zoom, tile)
  const levels = [...byZoom]
    .sort(([a], [b]) => b - a)
    .map(([zoom, { affine }]) => ({
      zoom,
      metresPerPixel: Math.hypot(affine[2], affine[3]) / tilePixels,
    }))
  const finest = tiles.filter(({ zoom }) => zoom === levels[0]?.zoom)
  // The mean angle of the top edges, over the finest tiles only.
  const turns = finest.reduce((sum, { affine }) => sum + Math.atan2(affine[3], affine[2]), 0)
  return {
    levels,
    entries: tiles
      .map(tile => ({ tile, box: tileBox(tile) }))
      .sort((a, b) => a.tile.zoom - b.tile.zoom),
    rotation: finest.length > 0 ? turns / finest.length : 0,
  }
})

/** The finest zoom that is not finer than the screen can show. */
export function tileZoomFor(tiles: readonly ImageryTile[], metresPerPixel: number): number {
  const { levels } = indexOf(tiles)
  // A tile pixel may be as small as half a screen pixel. With levels of 0.25, 0.5 and 1 and a
  // screen at 0.8, the limit is 0.4 and the level of 0.5 is chosen. If all are finer, the coarsest
  // serves; without tiles the zoom is 0.
  const fitting = levels.find(level => level.metresPerPixel >= metresPerPixel / 2)
  return (fitting ?? levels.at(-1))?.zoom ?? 0
}

/** Coarsest first, with the coarser ones under the wanted zoom. */
export function tilesInBox(
  tiles: readonly ImageryTile[],
  box: AxisBox,
  metresPerPixel: number,
  offset = { x: 0, y: 0 },
): ImageryTile[] {
  const zoom = tileZoomFor(tiles, metresPerPixel)
  // The tiles are drawn shifted by the offset, so the box is moved back to where their own boxes
  // lie.
  const own = {
    minX: box.minX - offset.x,
    maxX: box.maxX - offset.x,
    minY: box.minY - offset.y,
    maxY: box.maxY - offset.y,
  }
  const found: ImageryTile[] = []
  for (const entry of indexOf(tiles).entries) {
    // The entries run from coarse to fine, so all that follow are too fine as well.
    if (entry.tile.zoom > zoom) break
    if (boxesMeet(entry.box, own)) found.push(entry.tile)
  }
  return found
}

export const coarsestTiles = perRecord((tiles: readonly ImageryTile[]): ImageryTile[] => {
  const coarsest = indexOf(tiles).levels.at(-1)?.zoom
  return tiles.filter(({ zoom }) => zoom === coarsest)
})

/** How far the tiles' rows are turned on the canvas, in radians. */
export const tileRotation = (tiles: readonly ImageryTile[]): number => indexOf(tiles).rotation

export function tilesOverlap(a: ImageryTile, b: ImageryTile): boolean {
  const [one, other] = [tileBox(a), tileBox(b)]
  // Boxes that only share an edge do not overlap. For turned tiles the boxes may overlap where the
  // tiles do not.
  return (
    one.minX < other.maxX && other.minX < one.maxX && one.minY < other.maxY && other.minY < one.maxY
  )
}
