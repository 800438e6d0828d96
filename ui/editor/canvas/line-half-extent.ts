import { ringBounds } from '../../../course/geometry/canvas-geometry'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { perRecord } from '../per-record'
import { riverBand } from './shape-outline'
import { lineStrokeWidth } from './shape-style'

/** How far the drawing of a line reaches past its points, in metres. */
export const lineHalfExtent = perRecord((shape: LayoutFeature): number => {
  const band = riverBand(shape)
  if (!band) return lineStrokeWidth(shape) / 2
  const outer = ringBounds(band)
  const inner = ringBounds(shape.points)
  return Math.max(
    0,
    inner.minX - outer.minX,
    inner.minY - outer.minY,
    outer.maxX - inner.maxX,
    outer.maxY - inner.maxY,
  )
})
