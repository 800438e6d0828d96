import type { Point } from '../../geometry/point'
import { once } from '../../once'
import type { HeightRange } from './terrain-tile'

/** The ground of a course's square canvas, in canvas metres. */
export interface CanvasHeightmap {
  /** Samples per side. */
  readonly size: number
  readonly canvasSizeMeters: number
  readonly metersPerPixel: number
  readonly minMeters: number
  readonly maxMeters: number
  sample: (x: number, y: number) => number
  /** 0 outside the canvas; the step is how far to either side the ground is compared. */
  slopeDegrees: (x: number, y: number, step?: number) => number
}

export function makeCanvasHeightmap(
  source: { height: (lon: number, lat: number) => number; range: () => HeightRange | null },
  unproject: (x: number, y: number) => Point,
  canvasSize: number,
  cellSize: number,
): CanvasHeightmap {
  const metersPerPixel = Math.max(0.05, cellSize)
  const range = once(() => source.range() ?? { min: 0, max: 0 })
  const onCanvas = (value: number) => Math.min(canvasSize, Math.max(0, value))
  const sample = (x: number, y: number) => {
    const height = source.height(...unproject(onCanvas(x), onCanvas(y)))
    return Number.isFinite(height) ? height : range().min
  }
  return {
    size: Math.max(2, Math.round(canvasSize / metersPerPixel) + 1),
    canvasSizeMeters: canvasSize,
    metersPerPixel,
    get minMeters() {
      return range().min
    },
    get maxMeters() {
      return range().max
    },
    sample,
    slopeDegrees: slopeOf(sample, canvasSize, metersPerPixel),
  }
}

/** The slope reading of a heightmap; steps finer than its own samples are widened. */
export function slopeOf(
  sample: CanvasHeightmap['sample'],
  canvasSize: number,
  metersPerPixel: number,
): CanvasHeightmap['slopeDegrees'] {
  return (x, y, step = metersPerPixel) => {
    if (x < 0 || y < 0 || x > canvasSize || y > canvasSize) return 0
    const reach = Math.max(metersPerPixel, step)
    const eastward = (sample(x + reach, y) - sample(x - reach, y)) / (2 * reach)
    const southward = (sample(x, y + reach) - sample(x, y - reach)) / (2 * reach)
    return (Math.atan(Math.hypot(eastward, southward)) * 180) / Math.PI
  }
}
