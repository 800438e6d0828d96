/**
 * Longitude and latitude to canvas metres and back. The canvas is a square around the
 * course's centre; its north-west corner is (0, 0).
 */
import proj4 from 'proj4'
import type { Frame } from './frame'
import type { Point, Projector } from './point'
import { utmDefinition } from './utm-definition'

export type ProjectionParams = {
  center: Point
  /** A PROJ definition; the centre's UTM zone serves when it is missing or geographic. */
  outputCrs?: string | null
}

export type CanvasShift = { x: number; y: number }

function isLonLatCrs(definition: string): boolean {
  // The library reads the spellings in lower case only, and refuses some definitions whole.
  if (/\+proj=(longlat|latlong|lonlat|latlon)\b/i.test(definition)) return true
  try {
    const projection = new proj4.Proj(definition)
    return 'projName' in projection && projection.projName === 'longlat'
  } catch {
    return false
  }
}

export function canvasCrsOf({ center, outputCrs }: ProjectionParams): string {
  if (outputCrs && !isLonLatCrs(outputCrs)) return outputCrs
  const [lon, lat] = center
  return utmDefinition({ lon, lat })
}

const metresPerUnit = new Map([
  ['us-ft', 0.3048006096012192],
  ['ft', 0.3048],
  ['foot', 0.3048],
])

export function crsMetresPerUnit(definition: string): number {
  const toMeter = Number(/\+to_meter=([\d.eE+-]+)/.exec(definition)?.[1])
  if (Number.isFinite(toMeter) && toMeter > 0) return toMeter
  const unit = /\+units=(\S+)/.exec(definition)?.[1]
  return metresPerUnit.get(unit?.toLowerCase() ?? '') ?? 1
}

/** The shift is for points that come from map data; points from the ground take none. */
export function makeCanvasProjector(
  params: ProjectionParams,
  canvasSize: number,
  shift?: CanvasShift | null,
): Projector {
  const { converter, scale, east, north } = canvasConverter(params)
  const half = canvasSize / 2
  const { x: shiftX, y: shiftY } = shift ?? { x: 0, y: 0 }
  return (lon, lat) => {
    const [e, n] = converter.forward([lon, lat])
    return [half + (e - east) * scale + shiftX, half - (n - north) * scale - shiftY]
  }
}

/** Never applies a shift. */
export function makeCanvasUnprojector(
  params: ProjectionParams,
  canvasSize: number,
): (x: number, y: number) => Point {
  const { converter, scale, east, north } = canvasConverter(params)
  const half = canvasSize / 2
  return (x, y) => {
    const [lon, lat] = converter.inverse([east + (x - half) / scale, north - (y - half) / scale])
    return [lon, lat]
  }
}

function canvasConverter(params: ProjectionParams) {
  const crs = canvasCrsOf(params)
  const converter = proj4('EPSG:4326', crs)
  const [east, north] = converter.forward([params.center[0], params.center[1]])
  return { converter, scale: crsMetresPerUnit(crs), east, north }
}

export function frameOf(input: Frame): Frame {
  const { center, canvasSize, outerCanvasSize, outputCrs, osmShiftMeters: shift } = input
  return {
    center: [center[0], center[1]],
    canvasSize,
    outerCanvasSize,
    outputCrs,
    osmShiftMeters: shift ? { x: shift.x, y: shift.y } : null,
  }
}

export function sameFrame(a: Frame, b: Frame): boolean {
  return (
    a.center[0] === b.center[0] &&
    a.center[1] === b.center[1] &&
    a.canvasSize === b.canvasSize &&
    a.outerCanvasSize === b.outerCanvasSize &&
    // A missing definition comes back from storage as null.
    (a.outputCrs ?? null) === (b.outputCrs ?? null) &&
    (a.osmShiftMeters?.x ?? 0) === (b.osmShiftMeters?.x ?? 0) &&
    (a.osmShiftMeters?.y ?? 0) === (b.osmShiftMeters?.y ?? 0)
  )
}
