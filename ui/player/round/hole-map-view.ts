/** Which part of a hole its map shows, in canvas metres. */
import type { RoundHole, RoundShot } from '../../../server/types/rounds'

export type MapPoint = { x: number; y: number }
export type MapView = MapPoint & { width: number; height: number }

const usualCanvas = 1500
const deepestZoom = 20

/** The game counts centimetres from the canvas's far corner. */
export const gameToCanvas = (x: number, y: number, canvasSize = usualCanvas): MapPoint => ({
  x: canvasSize - 0.01 * x,
  y: canvasSize - 0.01 * y,
})

export type PlacedShot = { shot: RoundShot; start: MapPoint; end: MapPoint | null }

export type PlacedHole = {
  shots: PlacedShot[]
  mulligans: PlacedShot[]
  pin: MapPoint | null
  /** The whole hole with a margin around it. */
  fitted: MapView
}

export function placeHole(
  shots: readonly RoundShot[],
  { pinX, pinY }: Pick<RoundHole, 'pinX' | 'pinY'>,
  canvasSize?: number,
): PlacedHole {
  const place = (x: number | null | undefined, y: number | null | undefined) =>
    typeof x === 'number' && typeof y === 'number' ? gameToCanvas(x, y, canvasSize) : null
  const placed = shots.flatMap(shot => {
    const start = place(shot.startX, shot.startY)
    return start ? [{ shot, start, end: place(shot.endX, shot.endY) }] : []
  })
  const regular = placed.filter(({ shot }) => !shot.isMulligan)
  const pin = place(pinX, pinY)
  const points = [...regular.flatMap(({ start, end }) => [start, end]), pin]
  return {
    shots: regular,
    mulligans: placed.filter(({ shot }) => shot.isMulligan),
    pin,
    fitted: viewAround(points.filter(point => point !== null)),
  }
}

function viewAround(points: readonly MapPoint[]): MapView {
  if (points.length === 0) return { x: 0, y: 0, width: 100, height: 100 }
  const xs = points.map(({ x }) => x)
  const ys = points.map(({ y }) => y)
  const left = Math.min(...xs)
  const top = Math.min(...ys)
  const width = Math.max(...xs) - left || 100
  const height = Math.max(...ys) - top || 100
  const margin = 0.2 * Math.max(width, height)
  return {
    x: left - margin,
    y: top - margin,
    width: width + 2 * margin,
    height: height + 2 * margin,
  }
}

export const isSameView = (a: MapView, b: MapView): boolean =>
  a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height

export const isZoomedIn = (view: MapView, fitted: MapView): boolean => view.width < fitted.width
export const canZoomIn = (view: MapView, fitted: MapView): boolean =>
  view.width > fitted.width / deepestZoom

const clamp = (value: number, low: number, high: number) => Math.max(low, Math.min(value, high))

const clampInto = (view: MapView, fitted: MapView): MapView => ({
  ...view,
  x: clamp(view.x, fitted.x, fitted.x + fitted.width - view.width),
  y: clamp(view.y, fitted.y, fitted.y + fitted.height - view.height),
})

export function zoomAbout(
  view: MapView,
  fitted: MapView,
  factor: number,
  about: MapPoint,
): MapView {
  const width = clamp(view.width / factor, fitted.width / deepestZoom, fitted.width)
  if (width === fitted.width) return fitted
  const share = width / view.width
  return clampInto(
    {
      x: about.x - (about.x - view.x) * share,
      y: about.y - (about.y - view.y) * share,
      width,
      height: view.height * share,
    },
    fitted,
  )
}

export const moveView = (view: MapView, fitted: MapView, by: MapPoint): MapView =>
  clampInto({ ...view, x: view.x + by.x, y: view.y + by.y }, fitted)

export const middleOf = ({ x, y, width, height }: MapView): MapPoint => ({
  x: x + width / 2,
  y: y + height / 2,
})

export type DrawnBox = { left: number; top: number; width: number; height: number }

export const metresPerPixel = (view: MapView, box: { width: number; height: number }): number =>
  Math.max(view.width / box.width, view.height / box.height)

/**
 * What the box shows of the canvas while the whole hole is fitted into it. The drawing keeps its
 * shape, so a box of another shape shows more on two sides; zooming and moving never leave this.
 */
export function areaDrawn(fitted: MapView, box: { width: number; height: number }): MapView {
  const scale = metresPerPixel(fitted, box)
  const middle = middleOf(fitted)
  const width = box.width * scale
  const height = box.height * scale
  return { x: middle.x - width / 2, y: middle.y - height / 2, width, height }
}

/** The drawing keeps its shape and stands in the middle of its box. */
export function mapPointAt(view: MapView, box: DrawnBox, { x, y }: MapPoint): MapPoint {
  const scale = metresPerPixel(view, box)
  const left = box.left + (box.width - view.width / scale) / 2
  const top = box.top + (box.height - view.height / scale) / 2
  return { x: view.x + (x - left) * scale, y: view.y + (y - top) * scale }
}
