import type { Point } from './point'

/** What the canvas coordinates of a course refer to. */
export type Frame = {
  center: Point
  canvasSize: number
  outerCanvasSize: number
  outputCrs?: string | null
  /** Offset between OpenStreetMap and the ground, added to whatever comes from map data. */
  osmShiftMeters: { x: number; y: number } | null
}
