/** What part of a scene a map shows: scene point s lies at pixel pan + zoom · s. */
import type { AxisBox, Point } from '../../course/geometry/point'

export type MapView = { panX: number; panY: number; zoom: number }

export const zoomLimits = { min: 0.05, max: 1000 }

/** Null while the layer is not laid out. The layer lies where the container does. */
export function screenToScene(
  layer: { getScreenCTM(): DOMMatrix | null } | null,
  { panX, panY, zoom }: MapView,
  clientX: number,
  clientY: number,
): Point | null {
  const matrix = layer?.getScreenCTM()
  if (!matrix) return null
  const { x, y } = new DOMPoint(clientX, clientY).matrixTransform(matrix.inverse())
  return [(x - panX) / zoom, (y - panY) / zoom]
}

/** Zooms so that a scene point stays under the same pixel. */
export function zoomAbout(
  { panX, panY, zoom }: MapView,
  factor: number,
  [x, y]: Readonly<Point>,
  { min, max } = zoomLimits,
): MapView {
  const next = Math.min(max, Math.max(min, zoom * factor))
  return { panX: panX + x * (zoom - next), panY: panY + y * (zoom - next), zoom: next }
}

export function panBy({ panX, panY, zoom }: MapView, dx: number, dy: number): MapView {
  return { panX: panX + dx, panY: panY + dy, zoom }
}

/** Shows a whole box, centred; the margin is a part of the map's size. */
export function fitView(box: AxisBox, width: number, height: number, margin = 0.05): MapView {
  const boxWidth = Math.max(1e-6, box.maxX - box.minX)
  const boxHeight = Math.max(1e-6, box.maxY - box.minY)
  const zoom = Math.min(width / boxWidth, height / boxHeight) * (1 - 2 * margin)
  return {
    panX: (width - boxWidth * zoom) / 2 - box.minX * zoom,
    panY: (height - boxHeight * zoom) / 2 - box.minY * zoom,
    zoom,
  }
}

/** Turns a point clockwise on screen, which is the way an SVG `rotate` goes. */
export function turnAbout([x, y]: Readonly<Point>, [cx, cy]: Readonly<Point>, deg: number): Point {
  const angle = (deg * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const [dx, dy] = [x - cx, y - cy]
  return [cx + dx * cos - dy * sin, cy + dx * sin + dy * cos]
}
