import type { Point } from '../geometry/point'
import type { RoofFace } from '../sources/map/map-context'
import type { LayoutFeature } from './records'

export const movedRoofFaces = (faces: readonly RoofFace[], move: (point: Point) => Point) =>
  faces.map(face => ({ ...face, points: face.points.map(move) }))

/** A measured roof is stored by itself, and would stay where it was when its house is moved. */
export function roofFacesBrought(
  before: LayoutFeature,
  { points, roofFaces }: LayoutFeature,
): RoofFace[] | undefined {
  const [from, to] = [before.points[0], points[0]]
  if (!roofFaces || !from || !to || before.points.length !== points.length) return roofFaces
  const [east, south] = [to[0] - from[0], to[1] - from[1]]
  const move = ([x, y]: Point): Point => [x + east, y + south]
  const isMovedWhole = before.points.every((point, node) => {
    const [x, y] = move(point)
    return Math.hypot(x - points[node]![0], y - points[node]![1]) < 1e-6
  })
  return isMovedWhole && Math.hypot(east, south) > 0 ? movedRoofFaces(roofFaces, move) : roofFaces
}
