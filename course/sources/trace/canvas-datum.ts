/**
 * A course's canvas has two datums. Points from map rows carry the offset between the map and the
 * ground; what was measured on the ground or placed by hand does not.
 */
import {
  type CanvasShift,
  makeCanvasProjector,
  makeCanvasUnprojector,
  type ProjectionParams,
} from '../../geometry/canvas-projection'
import type { Frame } from '../../geometry/frame'
import type { Point, Projector } from '../../geometry/point'

/** Source points come from map rows. */
export type CanvasDatum = 'source' | 'ground'

export type CourseProjection = ProjectionParams & {
  canvasSizeMeters: number
  osmShiftMeters?: CanvasShift | null
}

export function canvasProjectorOf(projection: CourseProjection, withShift: boolean): Projector {
  const { canvasSizeMeters, osmShiftMeters } = projection
  return makeCanvasProjector(projection, canvasSizeMeters, withShift ? osmShiftMeters : null)
}

export function canvasUnprojectorOf(projection: CourseProjection): (x: number, y: number) => Point {
  return makeCanvasUnprojector(projection, projection.canvasSizeMeters)
}

/** The frame where a draft's alignment puts the map's data, when it has one. */
export const alignedFrame = (frame: Frame, offset: CanvasShift | null | undefined): Frame =>
  offset ? { ...frame, osmShiftMeters: offset } : frame

type CanvasFrame = Pick<Frame, 'center' | 'canvasSize' | 'outputCrs'> &
  Partial<Pick<Frame, 'osmShiftMeters'>>

export function datumConverter(frame: CanvasFrame, datum: CanvasDatum) {
  const projection = { ...frame, canvasSizeMeters: frame.canvasSize }
  const project = canvasProjectorOf(projection, datum === 'source')
  const unproject = canvasUnprojectorOf(projection)
  const shift = (datum === 'source' && frame.osmShiftMeters) || { x: 0, y: 0 }
  return {
    toCanvas: ([lon, lat]: Readonly<Point>): Point => project(lon, lat),
    // The shift was added to x and taken from y.
    toLonLat: ([x, y]: Readonly<Point>): Point => unproject(x - shift.x, y + shift.y),
  }
}
