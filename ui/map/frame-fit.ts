/** Whether a terrain build's canvas lies on a course's frame, and a fit for the frame itself. */
import {
  applyCanvasFit,
  type CanvasFit,
  fitCanvas,
  invertCanvasFit,
} from '../../course/geometry/canvas-fit'
import { makeCanvasProjector, makeCanvasUnprojector } from '../../course/geometry/canvas-projection'
import type { Frame } from '../../course/geometry/frame'
import type { Point } from '../../course/geometry/point'
import type { TerrainCanvas } from '../../server/types/terrain-canvas'

export type CourseFrame = Pick<Frame, 'center' | 'canvasSize' | 'outputCrs'>

const frameFitTolerance = 0.25

export function frameProjectors(frame: CourseFrame) {
  return {
    toCanvas: makeCanvasProjector(frame, frame.canvasSize),
    toWorld: makeCanvasUnprojector(frame, frame.canvasSize),
  }
}

export function frameFit(frame: CourseFrame): CanvasFit {
  const [lon, lat] = frame.center
  const degrees = {
    lon: frame.canvasSize / (111_320 * Math.max(Math.cos((lat * Math.PI) / 180), 0.05)),
    lat: frame.canvasSize / 111_132,
  }
  return fitCanvas(frameProjectors(frame).toCanvas, { lon, lat }, degrees)
}

export function fitsFrame(frame: CourseFrame, record: TerrainCanvas, fit: CanvasFit): boolean {
  const size = frame.canvasSize
  if (Math.abs(record.canvasSizeMeters - size) > frameFitTolerance) return false
  const toLonLat = invertCanvasFit(fit)
  const places: Point[] = [
    [0, 0],
    [size, 0],
    [0, size],
    [size, size],
    [size / 2, size / 2],
  ]
  return places.every(([x, y]) => {
    const { lon, lat } = toLonLat(x, y)
    const [recordX, recordY] = applyCanvasFit(record.fit, lon, lat)
    return Math.hypot(recordX - x, recordY - y) <= frameFitTolerance
  })
}
