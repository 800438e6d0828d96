/** Closes what a plane has cut open, so that the halves are solid again. */
import { Earcut } from 'three/src/extras/Earcut.js'
import { pointInRing } from '../../../../course/geometry/point-in-ring'
import { cross, dot, lengthOf, minus, type Point } from './convex-hull'
import { capsOf, holesOf, type Triangle } from './surface'

type Flat = [number, number]

/** Only where it was solid: legs stay apart, and a pipe keeps its inside. */
export function closeCut(half: Triangle[]): Triangle[] {
  const holes = holesOf(half)
  const whole = holes.reduce<Point>(
    (sum, { areas }) => [sum[0] + areas[0], sum[1] + areas[1], sum[2] + areas[2]],
    [0, 0, 0],
  )
  const steepest = [0, 1, 2].reduce((a, b) => (Math.abs(whole[b]!) > Math.abs(whole[a]!) ? b : a))
  const flat = (point: Point): Flat => [point[(steepest + 1) % 3]!, point[(steepest + 2) % 3]!]

  const sections = holes
    .filter(({ areas }) => dot(areas, whole) > 0)
    .sort((a, b) => lengthOf(a.areas) - lengthOf(b.areas))
    .map(({ points }) => ({ ring: points.map(flat), rims: [points] }))
  for (const { points, areas } of holes) {
    if (dot(areas, whole) >= 0) continue
    sections.find(({ ring }) => pointInRing(flat(points[0]!), ring))?.rims.push(points)
  }
  const caps = sections.flatMap(({ rims }) => {
    const points = rims.flat()
    const starts = rims.slice(1).map((_, index) => rims.slice(0, index + 1).flat().length)
    const corners = Earcut.triangulate(points.flatMap(flat), starts)
    return Array.from({ length: corners.length / 3 }, (_, triangle): Triangle => {
      const [a, b, c] = [0, 1, 2].map(at => points[corners[triangle * 3 + at]!]!) as [
        Point,
        Point,
        Point,
      ]
      const faces = dot(cross(minus(b, a), minus(c, a)), whole)
      return { corners: faces < 0 ? [a, b, c] : [a, c, b], isCap: true }
    })
  })
  const closed = [...half, ...caps]
  // Corners in the middle of a straight side are left out above.
  return [...closed, ...capsOf(closed)]
}
