import type { ImageryTile } from '../../map/canvas-assets'
import { tilePixels, tilesInBox } from './tile-index'
import { loadImage } from './tile-pictures'

/** A little larger than its place, so that no line shows between two tiles. */
export const tileOverlap = 0.25

/** On a context that takes canvas metres. */
export function drawTile(
  context: CanvasRenderingContext2D,
  image: CanvasImageSource,
  { affine }: ImageryTile,
): void {
  const [x0, y0, ...edges] = affine
  const [ux, uy, vx, vy] = edges.map(length => length / tilePixels)
  const side = tilePixels + 2 * tileOverlap
  context.save()
  context.transform(ux!, uy!, vx!, vy!, x0, y0)
  context.drawImage(image, -tileOverlap, -tileOverlap, side, side)
  context.restore()
}

const made = new Map<string, Promise<string | null>>()

/**
 * One picture of the whole canvas square, as an address; null when no tile came. Kept as long as
 * the page lives.
 */
export function compositeImagery(
  tiles: readonly ImageryTile[],
  size: number,
  pixels = 4096,
): Promise<string | null> {
  const key = [tiles.length, tiles[0]?.url, tiles.at(-1)?.url, size, pixels].join(':')
  let picture = made.get(key)
  if (!picture) {
    picture = composite(tiles, size, pixels)
    made.set(key, picture)
  }
  return picture
}

async function composite(tiles: readonly ImageryTile[], size: number, pixels: number) {
  const scale = pixels / size
  const shown = tilesInBox(tiles, { minX: 0, minY: 0, maxX: size, maxY: size }, 1 / scale)
  const canvas = document.createElement('canvas')
  canvas.width = pixels
  canvas.height = pixels
  const context = canvas.getContext('2d')
  if (!context) return null
  context.scale(scale, scale)
  let isEmpty = true
  // Coarse tiles first, so that finer ones lie on them.
  for (const zoom of new Set(shown.map(tile => tile.zoom))) {
    const level = shown.filter(tile => tile.zoom === zoom)
    const images = await Promise.all(level.map(({ url }) => loadImage(url)))
    for (const [index, image] of images.entries()) {
      if (!image) continue
      drawTile(context, image, level[index]!)
      isEmpty = false
    }
  }
  if (isEmpty) return null
  const blob = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/jpeg', 0.92))
  return blob && URL.createObjectURL(blob)
}
