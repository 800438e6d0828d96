/** What a ball lies on, anywhere on a course. */
import { osmPoints } from '../../../../course/catalogs/osm-element'
import { isInBox, ringBounds } from '../../../../course/geometry/canvas-geometry'
import { makeCanvasProjector } from '../../../../course/geometry/canvas-projection'
import { insideTest } from '../../../../course/geometry/inside-test'
import type { Point, Ring } from '../../../../course/geometry/point'
import type { Course } from '../course/course'

/** The first that holds the ball counts. */
const words: [kind: string, surface: string][] = [
  ['green', 'green'],
  ['fringe', 'fringe'],
  ['bunker', 'sand'],
  ['tee', 'tee'],
  ['fairway', 'fairway'],
  ['semiRough', 'semi_rough'],
  ['pineStraw', 'pine_straw'],
  ['rough', 'rough'],
  ['deepRough', 'deep_rough'],
]

export type Lies = { at(point: Point): string; isOut(point: Point): boolean }

export function liesOf({ frame, golf, rows }: Course): Lies {
  const mapped = makeCanvasProjector(frame, frame.canvasSize, frame.osmShiftMeters)
  const measured = makeCanvasProjector(frame, frame.canvasSize)
  const onCanvas = (ring: Ring, isMeasured = false) =>
    ring.map(([lon, lat]) => (isMeasured ? measured : mapped)(lon, lat))
  const area = (outer: Ring, holes: Ring[] = []) => {
    const box = ringBounds(outer)
    const isInside = insideTest(outer)
    const inHoles = holes.map(hole => insideTest(hole))
    return (point: Point) =>
      isInBox(point, box) && isInside(point) && !inHoles.some(inHole => inHole(point))
  }
  const waters = (rows.map?.water?.elements ?? []).flatMap(({ tags, geometry, members }) => {
    if (tags?.natural !== 'water') return []
    const outer = members?.find(member => member?.role === 'outer')
    const inner = (members ?? []).filter(member => member?.role === 'inner')
    const shore = onCanvas(osmPoints(geometry ?? outer?.geometry))
    if (shore.length < 3) return []
    return [
      area(
        shore,
        inner.map(member => onCanvas(osmPoints(member!.geometry))),
      ),
    ]
  })
  const surfaces = words.flatMap(([kind, surface]) =>
    golf
      .filter(shape => shape.kind === kind)
      .map(({ rings, measured: by }) => {
        const [outer, ...holes] = rings.map(({ points }) => onCanvas(points, by === 'lidar'))
        return { surface, holds: area(outer!, holes) }
      }),
  )
  const boundary = golf.find(({ kind }) => kind === 'outOfBounds')
  const isIn = boundary ? area(onCanvas(boundary.rings[0]!.points)) : () => true
  return {
    at(point) {
      if (waters.some(holds => holds(point))) return 'water'
      return surfaces.find(({ holds }) => holds(point))?.surface ?? 'rough'
    },
    isOut: point => !isIn(point),
  }
}
