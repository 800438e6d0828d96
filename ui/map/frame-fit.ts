/** Whether a terrain build's canvas lies on a course's frame, and a fit for the frame itself. */
import {
  applyCanvasFit,
  type CanvasFit,
  fitCanvas,
  invertCanvasFit,
} from '../../course/geometry/canvas-fit'
import { makeCanvasProjector, makeCanvasUnprojector } from '../../course/geometry/canvas-projection'
import { metresPerDegree } from '../../course/geometry/degree-length'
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
    lon: frame.canvasSize / (metresPerDegree * Math.max(Math.cos((lat * Math.PI) / 180), 0.05)),
    // A degree of latitude halfway to the pole.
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

/** A canvas record as the maps are served it. */
export type ServedCanvas = TerrainCanvas & {
  /** The raw heightmap of another frame, to be sampled onto this canvas. */
  heightmapOn?: RawHeightmapOn | null
}

export type RawHeightmapOn = Pick<
  TerrainCanvas,
  'canvasSizeMeters' | 'minMeters' | 'maxMeters' | 'fit'
> & { url: string }

/**
 * The ground for a course's frame: the record itself where it lies on the frame, else a copy that
 * does; null where there is no ground.
 */
export function canvasForFrame(
  frame: CourseFrame,
  record: TerrainCanvas | null | undefined,
): ServedCanvas | null {
  // Nothing can be fitted to a frame without extent.
  if (!record || !(frame.canvasSize > 0)) return null
  const { rawHeightmap: url, terrainTiles } = record
  const hasTiles = !!terrainTiles?.tiles.length
  if (!url && !hasTiles) return null
  const fit = frameFit(frame)
  if (fitsFrame(frame, record, fit)) return record
  const { canvasSizeMeters, minMeters, maxMeters } = record
  return {
    ...record,
    buildId: `${record.buildId}@${frame.center[0]},${frame.center[1]},${frame.canvasSize}`,
    hillshade: null,
    rawHeightmap: null,
    canvasSizeMeters: frame.canvasSize,
    fit,
    heightmapOn:
      url && !hasTiles ? { url, canvasSizeMeters, minMeters, maxMeters, fit: record.fit } : null,
  }
}
