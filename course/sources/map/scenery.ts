/** The yards, paths and placed buildings around a course, stored in longitude and latitude. */

import { openRing } from '../../geometry/canvas-geometry'
import { makeCanvasProjector } from '../../geometry/canvas-projection'
import { metresPerDegree, metresPerLonDegree } from '../../geometry/degree-length'
import type { Frame } from '../../geometry/frame'
import type { Line, Point, Projector } from '../../geometry/point'

/**
 * Input of projectScenery. A null or missing style, widthM or edges is left out of the projected
 * shape.
 */
export type StoredScenery = {
  pieces: { kind: string; lon: number; lat: number; bearingDeg: number; ref: string }[]
  shapes: {
    kind: string
    coords: Line
    ref: string
    style?: string | null
    widthM: number | null
    plaza?: unknown
    edges?: string | null
    pad?: Line
  }[]
  /**
   * The pivot is longitude first, and facingDeg runs clockwise from north, as bearingVector takes
   * both.
   */
  placements: (PlacedBuilding & { pivot: Point; facingDeg: number })[]
}

export type PlacedBuilding = {
  ref: string
  buildingRow: string
  mesh: string
  mirrored: boolean
}

/** On the canvas. */
export type SceneryRecord = {
  pieces: { kind: string; point: Point; yawDeg: number; ref: string }[]
  shapes: SceneryShape[]
  /** `front` is the unit vector that the building faces. */
  placements: (PlacedBuilding & { pivot: Point; front: Point })[]
}

export type SceneryShape = {
  kind: string
  points: Line
  ref: string
  style?: string
  widthM?: number
  plaza?: true
  edges?: string
  pad?: Line
}

/**
 * Places and directions go through the same projector. A direction is found by projecting a second
 * point ahead of the first, so it follows any turn of the canvas without the angle being corrected
 * here.
 */
export function projectScenery(
  { pieces, shapes, placements }: StoredScenery,
  canvas: Pick<Frame, 'center' | 'canvasSize' | 'outputCrs' | 'osmShiftMeters'>,
): SceneryRecord {
  const project = makeCanvasProjector(canvas, canvas.canvasSize, canvas.osmShiftMeters)
  const projectAll = (line: Line) => line.map(([lon, lat]) => project(lon, lat))
  return {
    pieces: pieces.map(({ kind, lon, lat, bearingDeg, ref }) => ({
      kind,
      point: project(lon, lat),
      yawDeg: vectorYawDeg(bearingVector([lon, lat], bearingDeg, project)),
      ref,
    })),
    shapes: shapes.map(({ kind, coords, ref, style, widthM, plaza, edges, pad }) => ({
      kind,
      points: projectAll(kind === 'lot' ? openRing(coords) : coords),
      ref,
      ...(style !== undefined && style !== null && { style }),
      ...(typeof widthM === 'number' && { widthM }),
      ...(plaza ? { plaza: true as const } : {}),
      ...(edges !== undefined && edges !== null && { edges }),
      ...(pad && { pad: projectAll(pad) }),
    })),
    placements: placements.map(({ ref, buildingRow, mesh, pivot, facingDeg, mirrored }) => ({
      ref,
      buildingRow,
      mesh,
      pivot: project(pivot[0], pivot[1]),
      front: bearingVector(pivot, facingDeg, project),
      mirrored,
    })),
  }
}

/** Out-of-bounds lines follow the fences of the yards around a course. */
export function yardFenceLines(
  scenery: StoredScenery | null | undefined,
  frame: Parameters<typeof projectScenery>[1],
): Line[] {
  // A fence of fewer than two points makes no line.
  const fences = scenery?.shapes.filter(
    ({ kind, coords }) => kind === 'fence' && coords.length >= 2,
  )
  if (!fences?.length) return []
  // Going through projectScenery keeps these lines equal to the drawn fences. Only a 'lot' has its
  // ring opened, so a closed fence keeps its last point.
  const { shapes } = projectScenery({ pieces: [], shapes: fences, placements: [] }, frame)
  return shapes.map(({ points }) => points)
}

/** The way on the canvas of a bearing clockwise from north. */
function bearingVector([lon, lat]: Point, bearingDeg: number, project: Projector): Point {
  const bearing = (bearingDeg * Math.PI) / 180
  const [x, y] = project(lon, lat)
  // Ten metres ahead: the sine is the share to the east and the cosine the share to the north.
  // Bearing 90 adds 10 / metresPerLonDegree(lat) to the longitude and next to nothing to the
  // latitude. The two divisors differ because a degree of longitude shrinks away from the equator.
  const [aheadX, aheadY] = project(
    lon + (10 * Math.sin(bearing)) / metresPerLonDegree(lat),
    lat + (10 * Math.cos(bearing)) / metresPerDegree,
  )
  // If both points land on the same place, dividing by 1 gives [0, 0] instead of NaN.
  const length = Math.hypot(aheadX - x, aheadY - y) || 1
  return [(aheadX - x) / length, (aheadY - y) / length]
}

/** Counted from east towards south: north is -90. */
function vectorYawDeg([x, y]: Point): number {
  // The canvas counts y downwards, so north is [0, -1] and atan2(-1, 0) gives -90, while south,
  // [0, 1], gives 90.
  return (Math.atan2(y, x) * 180) / Math.PI
}
