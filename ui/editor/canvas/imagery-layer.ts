/**
 * The picture of one tiled overlay around the present view. Its tiles lie straight in it, though
 * they are turned a little on the canvas, and it is turned as a whole when it is drawn.
 */
import { ringBounds } from '../../../course/geometry/canvas-geometry'
import type { AxisBox, Point } from '../../../course/geometry/point'
import type { ImageryTile } from '../../map/canvas-assets'
import { boxShown, type CanvasTransform } from './canvas-transform'
import { tileOverlap } from './composite-imagery'
import {
  tileBox,
  tilePixels,
  tileRotation,
  tilesInBox,
  tilesOverlap,
  tileZoomFor,
} from './tile-index'
import type { TilePictures } from './tile-pictures'

const mostZoomedIn = 1.5
const tileBudgetMs = 6

type TurnedTransform = CanvasTransform & { cos: number; sin: number }

export type ImageryLayer = {
  picture: HTMLCanvasElement
  /** The picture before, used for the next one. */
  spare: HTMLCanvasElement | null
  transform: TurnedTransform
  tiles: readonly ImageryTile[]
  drawn: Map<string, ImageryTile>
}

export type ImageryView = {
  /** From the overlay's own metres to the screen. */
  transform: CanvasTransform
  /** Of the visible canvas and of the layer's picture, in device pixels. */
  visible: { width: number; height: number }
  layer: { width: number; height: number }
}

const toPixels = ({ scale, cos, sin, tx, ty }: TurnedTransform, [x, y]: Point): Point => [
  scale * (cos * x + sin * y) + tx,
  scale * (-sin * x + cos * y) + ty,
]

function toMetres({ scale, cos, sin, tx, ty }: TurnedTransform, [u, v]: Point): Point {
  const [x, y] = [(u - tx) / scale, (v - ty) / scale]
  return [cos * x - sin * y, sin * x + cos * y]
}

const cornersOf = ({ minX, minY, maxX, maxY }: AxisBox): Point[] => [
  [minX, minY],
  [maxX, minY],
  [minX, maxY],
  [maxX, maxY],
]

const isWithin = ([x, y]: Point, { width, height }: ImageryView['layer'], slack: number) =>
  x >= -slack && y >= -slack && x <= width + slack && y <= height + slack

/** With the middle of the view in the middle of the picture. */
function transformFor(tiles: readonly ImageryTile[], view: ImageryView): TurnedTransform {
  const { transform, visible, layer } = view
  const turn = tileRotation(tiles)
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
  const { scale } = transform
  const centre: Point = [
    (visible.width / 2 - transform.tx) / scale,
    (visible.height / 2 - transform.ty) / scale,
  ]
  const [x, y] = toPixels({ scale, cos, sin, tx: 0, ty: 0 }, centre)
  return { scale, cos, sin, tx: layer.width / 2 - x, ty: layer.height / 2 - y }
}

function stillServes(
  { transform: own }: ImageryLayer,
  next: TurnedTransform,
  { transform, visible, layer }: ImageryView,
  isSettled: boolean,
): boolean {
  if (isSettled) {
    return (
      Math.abs(next.scale / own.scale - 1) <= 1e-6 &&
      Math.abs(next.tx - own.tx) <= 0.5 &&
      Math.abs(next.ty - own.ty) <= 0.5
    )
  }
  if (transform.scale > mostZoomedIn * own.scale) return false
  const corners = cornersOf(boxShown(transform, visible.width, visible.height))
  return corners.every(corner => isWithin(toPixels(own, corner), layer, 0.5))
}

/** Brings an overlay's picture up to date; `isComplete` is false while tiles wait to be drawn. */
export function updateImageryLayer(
  before: ImageryLayer | undefined,
  tiles: readonly ImageryTile[],
  view: ImageryView,
  pictures: TilePictures,
  isSettled: boolean,
): { layer: ImageryLayer; isComplete: boolean } {
  const { width, height } = view.layer
  const kept =
    before?.tiles === tiles && before.picture.width === width && before.picture.height === height
      ? before
      : undefined
  const next = transformFor(tiles, view)
  const layer =
    kept && stillServes(kept, next, view, isSettled) ? kept : makeLayer(kept, tiles, next, view)
  return { layer, isComplete: drawTiles(layer, pictures) }
}

function makeLayer(
  old: ImageryLayer | undefined,
  tiles: readonly ImageryTile[],
  transform: TurnedTransform,
  { layer: { width, height } }: ImageryView,
): ImageryLayer {
  const picture = old?.spare ?? document.createElement('canvas')
  if (picture.width !== width) picture.width = width
  if (picture.height !== height) picture.height = height
  const layer: ImageryLayer = {
    picture,
    spare: old?.picture ?? null,
    transform,
    tiles,
    drawn: new Map(),
  }
  const context = picture.getContext('2d')!
  context.setTransform(1, 0, 0, 1, 0, 0)
  context.globalCompositeOperation = 'source-over'
  context.clearRect(0, 0, width, height)
  if (!old) return layer

  // The old picture stands in until the right tiles are drawn.
  const stretch = transform.scale / old.transform.scale
  context.imageSmoothingEnabled = true
  context.drawImage(
    old.picture,
    transform.tx - stretch * old.transform.tx,
    transform.ty - stretch * old.transform.ty,
    stretch * width,
    stretch * height,
  )
  const zoom = tileZoomFor(tiles, 1 / transform.scale)
  for (const [url, tile] of old.drawn) {
    const isWhole = cornersOf(tileBox(tile)).every(corner =>
      isWithin(toPixels(old.transform, corner), { width, height }, 0),
    )
    if (tile.zoom < zoom && isWhole) layer.drawn.set(url, tile)
  }
  return layer
}

function drawTiles({ picture, transform, tiles, drawn }: ImageryLayer, pictures: TilePictures) {
  const began = performance.now()
  const context = picture.getContext('2d')!
  const { width, height } = picture
  const corners = cornersOf({ minX: 0, minY: 0, maxX: width, maxY: height }).map(corner =>
    toMetres(transform, corner),
  )
  const box = ringBounds(corners)
  const zoom = tileZoomFor(tiles, 1 / transform.scale)
  const growth = (tilePixels + 2 * tileOverlap) / tilePixels
  let isComplete = true
  for (const tile of tilesInBox(tiles, box, 1 / transform.scale)) {
    const image = pictures.get(tile.url)
    if (!image || drawn.has(tile.url)) continue
    if (performance.now() - began > tileBudgetMs) {
      isComplete = false
      continue
    }
    const [x0, y0, ux, uy, vx, vy] = tile.affine
    const [x, y] = toPixels(transform, [x0 + (ux + vx) / 2, y0 + (uy + vy) / 2])
    const tileWidth = transform.scale * Math.hypot(ux, uy) * growth
    const tileHeight = transform.scale * Math.hypot(vx, vy) * growth
    const liesUnder =
      tile.zoom < zoom &&
      [...drawn.values()].some(other => other.zoom > tile.zoom && tilesOverlap(tile, other))
    context.globalCompositeOperation = liesUnder ? 'destination-over' : 'source-over'
    context.drawImage(image, x - tileWidth / 2, y - tileHeight / 2, tileWidth, tileHeight)
    drawn.set(tile.url, tile)
  }
  return isComplete
}

/** Draws the picture where it belongs; `view` is the overlay's own transform. */
export function drawImageryLayer(
  context: CanvasRenderingContext2D,
  { picture, transform }: ImageryLayer,
  view: CanvasTransform,
): void {
  const stretch = view.scale / transform.scale
  const [x, y] = toMetres(transform, [0, 0])
  const [cos, sin] = [stretch * transform.cos, stretch * transform.sin]
  context.setTransform(cos, sin, -sin, cos, view.scale * x + view.tx, view.scale * y + view.ty)
  context.drawImage(picture, 0, 0)
}
