/** Fewer points for views from farther away: always the same ones, so that none flickers. */
import { memoizePerRecord } from '../../../../course/basics/memoize-per-record'
import { boxesMeet, grownBox } from '../../../../course/geometry/canvas-geometry'
import type { AxisBox } from '../../../../course/geometry/point'

/** Of trees or rocks, by their canvas metres. */
export type PointSet = { count: number; x: Float32Array; y: Float32Array }

/** From this many pixels a metre, each one is shown. */
export const treeDetailScale = 4

/** The side of the squares that show one point each; 0 when all are shown. */
export const treeThinningStep = (scale: number): number =>
  scale >= treeDetailScale || scale <= 0 ? 0 : 2 ** Math.ceil(Math.log2(treeDetailScale / scale))

export function spatialTreeHash(x: number, y: number): number {
  let hash =
    Math.imul(Math.round(10 * x), 2_654_435_761) ^ Math.imul(Math.round(10 * y), 2_246_822_507)
  hash = Math.imul(hash ^ (hash >>> 15), 739_982_445)
  hash = Math.imul(hash ^ (hash >>> 12), 695_872_825)
  return (hash ^ (hash >>> 15)) >>> 0
}

const boxOf = memoizePerRecord((set: PointSet): AxisBox => {
  const box = { minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity }
  for (let index = 0; index < set.count; index++) {
    const x = set.x[index]!
    const y = set.y[index]!
    box.minX = Math.min(box.minX, x)
    box.maxX = Math.max(box.maxX, x)
    box.minY = Math.min(box.minY, y)
    box.maxY = Math.max(box.maxY, y)
  }
  return box
})

const hashesOf = memoizePerRecord((set: PointSet) =>
  Uint32Array.from({ length: set.count }, (_, index) =>
    spatialTreeHash(set.x[index]!, set.y[index]!),
  ),
)

/** The places in the set of the points to show in the box, row after row when thinned. */
export function thinPoints(set: PointSet, box: AxisBox, step: number): number[] {
  const own = boxOf(set)
  if (set.count === 0 || !boxesMeet(own, grownBox(box, step))) return []
  const { x: xs, y: ys } = set
  const shown: number[] = []
  if (step <= 0) {
    for (let index = 0; index < set.count; index++) {
      const x = xs[index]!
      const y = ys[index]!
      if (x >= box.minX && x <= box.maxX && y >= box.minY && y <= box.maxY) shown.push(index)
    }
    return shown
  }
  const cellOf = (metres: number) => Math.floor(metres / step)
  const column0 = cellOf(Math.max(box.minX, own.minX))
  const row0 = cellOf(Math.max(box.minY, own.minY))
  const columns = cellOf(Math.min(box.maxX, own.maxX)) - column0 + 1
  const rows = cellOf(Math.min(box.maxY, own.maxY)) - row0 + 1
  if (!(columns > 0 && rows > 0)) return []
  const hashes = hashesOf(set)
  const best = new Int32Array(columns * rows).fill(-1)
  for (let index = 0; index < set.count; index++) {
    const column = cellOf(xs[index]!) - column0
    const row = cellOf(ys[index]!) - row0
    if (column < 0 || row < 0 || column >= columns || row >= rows) continue
    const cell = row * columns + column
    const other = best[cell]!
    const wins =
      other < 0 ||
      (hashes[index]! - hashes[other]! || xs[index]! - xs[other]! || ys[index]! - ys[other]!) < 0
    if (wins) best[cell] = index
  }
  for (const index of best) if (index >= 0) shown.push(index)
  return shown
}
