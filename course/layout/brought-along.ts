/**
 * What has to move along with a shape, as it has places of its own: the measured roof of a house, and the
 * measured widths of a stream.
 */
import { samePoint } from '../geometry/canvas-geometry'
import type { Point } from '../geometry/point'
import type { RoofFace } from '../sources/map/map-context'
import type { LayoutFeature, WidthSample } from './layout-document'

type Move = (point: Point) => Point

export const movedRoofFaces = (faces: readonly RoofFace[], move: Move) =>
  faces.map(face => ({ ...face, points: face.points.map(move) }))

export const movedWidthSamples = (samples: readonly WidthSample[], move: Move) =>
  samples.map(([x, y, width]): WidthSample => [...move([x, y]), width])

/** What has to be replaced in a shape that was moved as a whole. */
export function broughtAlong(
  before: LayoutFeature,
  { points, roofFaces, widthSamples }: LayoutFeature,
): Pick<LayoutFeature, 'roofFaces' | 'widthSamples'> {
  const [from, to] = [before.points[0], points[0]]
  if (!(roofFaces || widthSamples) || !from || !to || samePoint(from, to)) return {}
  if (before.points.length !== points.length) return {}
  const [east, south] = [to[0] - from[0], to[1] - from[1]]
  const move: Move = ([x, y]) => [x + east, y + south]
  const isMovedWhole = before.points.every((point, node) => {
    const [x, y] = move(point)
    return Math.hypot(x - points[node]![0], y - points[node]![1]) < 1e-6
  })
  if (!isMovedWhole) return {}
  return {
    ...(roofFaces && { roofFaces: movedRoofFaces(roofFaces, move) }),
    ...(widthSamples && { widthSamples: movedWidthSamples(widthSamples, move) }),
  }
}
