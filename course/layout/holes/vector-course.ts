/**
 * Reads the vector course object: a tree of named elements whose shapes are point lists
 * written as text, in longitude and latitude. It comes from outside, so any member may be
 * missing or of another type.
 */
import { ringCentroid } from '../../geometry/canvas-geometry'
import type { Line, Point, Projector, Ring } from '../../geometry/point'

interface VectorElement {
  Shapes?: { Shape?: OneOrMany<{ Points?: unknown }> } | null
}

export interface VectorHole {
  HoleNumber?: number | string
  [element: string]: unknown
}

export interface VectorCourse {
  Holes?: { Hole?: OneOrMany<VectorHole> } | null
  [element: string]: unknown
}

type OneOrMany<T> = T | T[] | null

const teeReachM = 1500

function listOf<T>(value: OneOrMany<T> | undefined): T[] {
  return (Array.isArray(value) ? value : [value]).filter(item => item != null) as T[]
}

/** Longitude and latitude pairs; a third value, the altitude, is passed over. */
export function parsePointsText(text: string): Point[] {
  const points: Point[] = []
  for (const pair of text.split(',')) {
    const [lon, lat] = pair.trim().split(/\s+/)
    if (!lon || !lat) continue
    const point: Point = [Number(lon), Number(lat)]
    if (point.every(Number.isFinite)) points.push(point)
  }
  return points
}

export function vectorHoles(course: VectorCourse): VectorHole[] {
  return listOf(course.Holes?.Hole)
}

/** The hole's own number, or its position in the list (`index` counts from 0). */
export function vectorHoleNumber(hole: VectorHole, index: number): number {
  return Number(hole.HoleNumber) || index + 1
}

export function elementShapes(element: unknown, project: Projector): Line[] {
  return listOf((element as VectorElement | null | undefined)?.Shapes?.Shape)
    .map(({ Points: text }) => (typeof text === 'string' ? parsePointsText(text) : []))
    .filter(points => points.length > 0)
    .map(points => points.map(([lon, lat]) => project(lon, lat)))
}

export interface HoleGeometry {
  greenPoly: Ring
  greenCenter: Point
  fairwayPoly: Ring
  /** The line of play from the tees to the green. */
  centralPath: Line
  teesBackToFwd: Point[]
}

export function holeGeometry(hole: VectorHole, project: Projector): HoleGeometry {
  const firstShape = (element: string) => elementShapes(hole[element], project)[0] ?? []
  const greenPoly = firstShape('Green')
  const greenCenter = firstShape('Greencenter')[0] ?? ringCentroid(greenPoly)
  const fromGreen = ([x, y]: Point) => Math.hypot(x - greenCenter[0], y - greenCenter[1])
  return {
    greenPoly,
    greenCenter,
    fairwayPoly: firstShape('Fairway'),
    centralPath: firstShape('Centralpath'),
    teesBackToFwd: elementShapes(hole.Teeboxcenter, project)
      .map(points => points[0]!)
      .filter(tee => fromGreen(tee) <= teeReachM)
      .sort((a, b) => fromGreen(b) - fromGreen(a)),
  }
}
