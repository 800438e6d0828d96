import { type CanvasFit, invertCanvasFit } from '../../course/geometry/canvas-fit'
import type { Point } from '../../course/geometry/point'
import type { LatLon } from '../../server/types/place'

/**
 * The SVG matrix that lays something on the scene: a 1 by 1 picture of the canvas (`inner`) or of
 * the square of surroundings (`outer`), or a drawing in canvas metres.
 */
export function overlayImageMatrix(
  record: { fit: CanvasFit; canvasSizeMeters: number; outerSizeMeters?: number | null },
  toScene: (at: LatLon) => Point,
  extent: 'inner' | 'outer' | 'metres',
): string | null {
  const size = record.canvasSizeMeters
  const side = extent === 'outer' ? record.outerSizeMeters : size
  if (!side || !(side > 0) || !Number.isFinite(side)) return null
  let toLonLat: ReturnType<typeof invertCanvasFit>
  try {
    toLonLat = invertCanvasFit(record.fit)
  } catch {
    return null
  }
  const margin = (side - size) / 2
  const place = (x: number, y: number) => toScene(toLonLat(x - margin, y - margin))
  const corner = place(0, 0)
  const unit = extent === 'metres' ? side : 1
  const edge = ([x, y]: Point) => [(x - corner[0]) / unit, (y - corner[1]) / unit]
  return [...edge(place(side, 0)), ...edge(place(0, side)), ...corner]
    .map(value => value.toFixed(6))
    .join(' ')
}
