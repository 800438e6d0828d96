/** Where the canvas's metres lie on a picture of device pixels: `scale` · x + `tx`. */
import type { AxisBox } from '../../../course/geometry/point'
import type { EditorViewport } from '../editor-state'

export type CanvasTransform = { scale: number; tx: number; ty: number }

export type ShownSquare = { size: number; viewOrigin?: number; viewExtent?: number }

/** The square that the view shows at zoom 1; the whole canvas unless an extent is given. */
export const shownSquare = ({ size, viewOrigin = 0, viewExtent = 0 }: ShownSquare) =>
  viewExtent > 0 ? { origin: viewOrigin, extent: viewExtent } : { origin: 0, extent: size }

/** Agrees with an SVG whose view box is the shown square, centred, under the same pan and zoom. */
export function viewTransform(
  width: number,
  height: number,
  ratio: number,
  square: ShownSquare,
  { zoom, panX, panY }: EditorViewport,
): CanvasTransform {
  const { origin, extent } = shownSquare(square)
  const fit = Math.min(width, height) / extent
  return {
    scale: ratio * fit * zoom,
    tx: ratio * (fit * (panX - origin) + (width - fit * extent) / 2),
    ty: ratio * (fit * (panY - origin) + (height - fit * extent) / 2),
  }
}

/** The metres that a picture of so many pixels shows. */
export const boxShown = ({ scale, tx, ty }: CanvasTransform, w: number, h: number): AxisBox => ({
  minX: -tx / scale,
  minY: -ty / scale,
  maxX: (w - tx) / scale,
  maxY: (h - ty) / scale,
})

export function applyTransform(
  context: CanvasRenderingContext2D,
  { scale, tx, ty }: CanvasTransform,
) {
  context.setTransform(scale, 0, 0, scale, tx, ty)
}
