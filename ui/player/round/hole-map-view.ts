/** Which part of a hole its map shows, in canvas metres. */
import type { RoundHole, RoundShot } from '../../../server/types/rounds'

export type MapPoint = { x: number; y: number }
export type HoleMapBox = MapPoint & { width: number; height: number }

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
  fitted: HoleMapBox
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

function viewAround(points: readonly MapPoint[]): HoleMapBox {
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

export const isSameView = (a: HoleMapBox, b: HoleMapBox): boolean =>
  a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height

export const isZoomedIn = (view: HoleMapBox, fitted: HoleMapBox): boolean =>
  view.width < fitted.width
export const canZoomIn = (view: HoleMapBox, fitted: HoleMapBox): boolean =>
  view.width > fitted.width / deepestZoom

const clamp = (value: number, low: number, high: number) => Math.max(low, Math.min(value, high))

const clampInto = (view: HoleMapBox, fitted: HoleMapBox): HoleMapBox => ({
  ...view,
  x: clamp(view.x, fitted.x, fitted.x + fitted.width - view.width),
  y: clamp(view.y, fitted.y, fitted.y + fitted.height - view.height),
})

export function zoomAbout(
  view: HoleMapBox,
  fitted: HoleMapBox,
  factor: number,
  about: MapPoint,
): HoleMapBox {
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

export const moveView = (view: HoleMapBox, fitted: HoleMapBox, by: MapPoint): HoleMapBox =>
  clampInto({ ...view, x: view.x + by.x, y: view.y + by.y }, fitted)

export const middleOf = ({ x, y, width, height }: HoleMapBox): MapPoint => ({
  x: x + width / 2,
  y: y + height / 2,
})

export type DrawnBox = { left: number; top: number; width: number; height: number }

export const metresPerPixel = (view: HoleMapBox, box: { width: number; height: number }): number =>
  Math.max(view.width / box.width, view.height / box.height)

/**
 * What the box shows of the canvas while the whole hole is fitted into it. The drawing keeps its
 * shape, so a box of another shape shows more on two sides; zooming and moving never leave this.
 */
export function areaDrawn(fitted: HoleMapBox, box: { width: number; height: number }): HoleMapBox {
  const scale = metresPerPixel(fitted, box)
  const middle = middleOf(fitted)
  const width = box.width * scale
  const height = box.height * scale
  return { x: middle.x - width / 2, y: middle.y - height / 2, width, height }
}

/** The drawing keeps its shape and stands in the middle of its box. */
export function mapPointAt(view: HoleMapBox, box: DrawnBox, { x, y }: MapPoint): MapPoint {
  const scale = metresPerPixel(view, box)
  const left = box.left + (box.width - view.width / scale) / 2
  const top = box.top + (box.height - view.height / scale) / 2
  return { x: view.x + (x - left) * scale, y: view.y + (y - top) * scale }
}
