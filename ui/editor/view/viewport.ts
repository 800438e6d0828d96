import type { AxisBox, Point } from '../../../course/geometry/point'
import type { EditorViewport } from '../editor-state'

const leastZoom = 0.1
const greatestZoom = 400

export const clampZoom = (zoom: number) => Math.min(greatestZoom, Math.max(leastZoom, zoom))

/** Between canvas metres and the coordinates of the view square. */
export const toView = ({ panX, panY, zoom }: EditorViewport, [x, y]: Point): Point => [
  x * zoom + panX,
  y * zoom + panY,
]
export const fromView = ({ panX, panY, zoom }: EditorViewport, [x, y]: Point): Point => [
  (x - panX) / zoom,
  (y - panY) / zoom,
]

/** The place under the pointer stays where it is. */
export function zoomedAbout(
  { panX, panY, zoom }: EditorViewport,
  [x, y]: Point,
  factor: number,
): EditorViewport {
  const next = clampZoom(zoom * factor)
  const ratio = next / zoom
  return { zoom: next, panX: x - (x - panX) * ratio, panY: y - (y - panY) * ratio }
}

/** Steps of the wheel: out when positive. */
export const wheelFactor = (steps: number) => (steps > 0 ? 0.9 ** steps : 1.1 ** -steps)

/** The box in the middle, filling a third of the view; a mere dot keeps the zoom. */
export function framing(
  { minX, minY, maxX, maxY }: AxisBox,
  { origin, extent }: { origin: number; extent: number },
  present: number,
): EditorViewport {
  const side = Math.max(maxX - minX, maxY - minY)
  const zoom = side > 1 ? clampZoom((0.33 * extent) / side) : present
  const centre = origin + extent / 2
  return {
    zoom,
    panX: centre - ((minX + maxX) / 2) * zoom,
    panY: centre - ((minY + maxY) / 2) * zoom,
  }
}
