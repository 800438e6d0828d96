import type { Point } from '../course/geometry/point'
import { mergedShape } from '../ui/editor/merge/merge-shapes'
import { shape } from '../ui/editor/shapes.fixture'

const pointCount = 2000

/** A ragged disc, as traced outlines are. */
const disc = (x: number): Point[] =>
  Array.from({ length: pointCount }, (_, index) => {
    const angle = (index / pointCount) * 2 * Math.PI
    const radius = 100 + Math.sin(angle * 60)
    return [x + radius * Math.cos(angle), radius * Math.sin(angle)]
  })

/** Three large outlines that overlap, and three that the widest tolerance leaves apart. */
export function run(): void {
  for (const [what, distance] of [
    ['overlapping', 150],
    ['apart', 210],
  ] as const) {
    const shapes = [0, 1, 2].map(at => shape(`${at}`, { points: disc(at * distance) }))
    const start = performance.now()
    const merged = mergedShape(shapes, shapes.length)
    const time = Math.round(performance.now() - start)
    console.log(`${what}: ${time} ms, ${merged?.points.length} points`)
  }
}
