/** From a click on a picture of the course to the outline of what lies there, in canvas metres. */
import type { Point, Ring } from '../../../../course/geometry/point'
import {
  cleanupMask,
  colourFloodFill,
  isolateRegion,
  type Picture,
  type PixelMask,
  type PixelRegion,
  seedColourAt,
} from './pixel-regions'
import { outlineOf, simplifyTracedRing } from './traced-outline'

export type WandResult =
  { ok: false; reason: string } | { ok: true; points: Ring; regionPixels: number }

/** How the picture lies on the canvas: as wide and high as it, and shifted. */
export interface PicturePlace {
  canvasSize: number
  offsetX: number
  offsetY: number
}

export interface FloodOptions {
  /** The distance between colours. */
  tolerance: number
  simplifyMeters: number
  smoothIterations: number
  minRegionPixels?: number
  maxRegionFraction?: number
}

const finestDetailM = 0.1
const leastScale = 1e-6
const seedRadius = 2
/** Cleaning that leaves less of the region has eaten it up. */
const leastShareKept = 0.4

const failed = (reason: string): WandResult => ({ ok: false, reason })

const detailInPixels = (simplifyMeters: number, metresPerPixel: number) =>
  Math.max(simplifyMeters, finestDetailM) / Math.max(metresPerPixel, leastScale)

export function floodTrace(
  picture: Picture,
  [x, y]: Point,
  { canvasSize, offsetX, offsetY }: PicturePlace,
  options: FloodOptions,
): WandResult {
  const { width, height } = picture
  const { tolerance, simplifyMeters, smoothIterations } = options
  const { minRegionPixels = 12, maxRegionFraction = 0.85 } = options
  const px = Math.round(((x - offsetX) / canvasSize) * width)
  const py = Math.round(((y - offsetY) / canvasSize) * height)
  if (px < 0 || py < 0 || px > width - 1 || py > height - 1) {
    return failed('Click is outside the satellite overlay.')
  }
  const seed = seedColourAt(picture, px, py, seedRadius)
  const budget = Math.floor(width * height * maxRegionFraction)
  const filled = colourFloodFill(picture, px, py, seed, tolerance, budget)
  if (!filled) return failed('Could not sample that pixel (transparent or out of bounds).')
  if (filled === 'overflow') {
    return failed('Region too large — lower the tolerance and click again.')
  }
  if (filled.count < minRegionPixels) {
    return failed('Region too small — try increasing tolerance.')
  }
  const region = cleaned(filled, px, py, Math.max(0, Math.round(smoothIterations)), minRegionPixels)
  const contour = outlineOf(region)
  if (contour.length < 4) return failed('Traced boundary too small.')
  const metresPerPixel = canvasSize * 0.5 * (1 / width + 1 / height)
  const ring = simplifyTracedRing(
    contour,
    Math.max(1, detailInPixels(simplifyMeters, metresPerPixel)),
  )
  if (ring.length < 3) return failed('Region simplified to fewer than 3 points.')
  const points = ring.map(
    ([column, row]): Point => [
      offsetX + ((column + 0.5) / width) * canvasSize,
      offsetY + ((row + 0.5) / height) * canvasSize,
    ],
  )
  return { ok: true, points, regionPixels: region.count }
}

function cleaned(region: PixelRegion, x: number, y: number, passes: number, least: number) {
  if (passes === 0) return region
  const mask = { ...region, mask: region.mask.slice() }
  cleanupMask(mask, region.bounds, passes)
  const kept = isolateRegion(mask, x, y)
  return kept && kept.count >= Math.max(least, leastShareKept * region.count) ? kept : region
}

/** A part of the picture, as shares of its width and height. */
export interface PicturePart {
  x0: number
  y0: number
  x1: number
  y1: number
}

export const wholePicture: PicturePart = { x0: 0, y0: 0, x1: 1, y1: 1 }

const opaque = 16
const bright = 96

/** Null when nothing is marked. */
export function maskFromPixels({ data, width, height }: Picture): PixelMask | null {
  const mask = new Uint8Array(width * height)
  let isEmpty = true
  for (let pixel = 0; pixel < mask.length; pixel++) {
    const at = pixel * 4
    const luma = 0.299 * data[at]! + 0.587 * data[at + 1]! + 0.114 * data[at + 2]!
    if (data[at + 3]! <= opaque || luma <= bright) continue
    mask[pixel] = 1
    isEmpty = false
  }
  return isEmpty ? null : { mask, width, height }
}

/** The region at the place, given in shares of the mask; else the first there is. */
function regionAt(mask: PixelMask, fx: number, fy: number): PixelRegion {
  const { width, height } = mask
  const pixel = (share: number, size: number) =>
    Math.min(size - 1, Math.max(0, Math.round(share * size)))
  const found = isolateRegion(mask, pixel(fx, width), pixel(fy, height))
  if (found) return found
  const first = mask.mask.indexOf(1)
  return isolateRegion(mask, first % width, Math.floor(first / width))!
}

export function sam2MaskBounds(mask: PixelMask, [fx, fy]: Point): PicturePart {
  const { width, height } = mask
  const { minX, minY, maxX, maxY } = regionAt(mask, fx, fy).bounds
  return { x0: minX / width, y0: minY / height, x1: (maxX + 1) / width, y1: (maxY + 1) / height }
}

/** `at` is the click in shares of the whole picture; the mask may cover a part of it. */
export function traceSam2Mask(
  mask: PixelMask | null,
  [fx, fy]: Point,
  { canvasSize, offsetX, offsetY }: PicturePlace,
  simplifyMeters: number,
  { roi = wholePicture, preSmoothPasses = 0 }: { roi?: PicturePart; preSmoothPasses?: number } = {},
): WandResult {
  if (!mask) return failed('SAM2 returned an empty mask — try another spot.')
  const partWidth = Math.max(leastScale, roi.x1 - roi.x0)
  const partHeight = Math.max(leastScale, roi.y1 - roi.y0)
  const region = regionAt(mask, (fx - roi.x0) / partWidth, (fy - roi.y0) / partHeight)
  const contour = outlineOf(region)
  if (contour.length < 4) return failed('SAM2 region boundary too small.')
  const { width, height } = mask
  const metresPerPixel = canvasSize * 0.5 * (partWidth / width + partHeight / height)
  const ring = simplifyTracedRing(
    contour,
    Math.max(0.5, detailInPixels(simplifyMeters, metresPerPixel)),
    preSmoothPasses,
  )
  if (ring.length < 3) return failed('SAM2 region simplified to fewer than 3 points.')
  const points = ring.map(
    ([x, y]): Point => [
      offsetX + (roi.x0 + ((x + 0.5) / width) * partWidth) * canvasSize,
      offsetY + (roi.y0 + ((y + 0.5) / height) * partHeight) * canvasSize,
    ],
  )
  return { ok: true, points, regionPixels: region.count }
}
