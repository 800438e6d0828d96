/** Measures how much room a shape takes, whether its surface is closed or made of loose sheets. */
import type { Box } from './mesh-part'

export type Triangles = { positions: ArrayLike<number>; indices: Uint32Array }

/** Cells along the longest side. */
const resolution = 40

/**
 * The number of cells that the shape fills: those its surface runs through, and those that cannot
 * be reached from outside. A bucket is not filled; a ball is.
 */
export function countFilledCells(shape: Triangles, { min, max }: Box): number {
  const sides = min.map((low, axis) => max[axis]! - low)
  const cell = Math.max(...sides) / resolution || 1
  // A free cell on every side for the way round, and one more for hulls that reach out a little.
  const [width, height, depth] = sides.map(side => Math.floor(side / cell) + 5) as [
    number,
    number,
    number,
  ]
  const cells = new Uint8Array(width * height * depth)
  const placeOf = (point: number[]) => {
    const [x, y, z] = point.map((value, axis) => Math.floor((value - min[axis]!) / cell) + 2)
    return x! + width * (y! + height * z!)
  }
  markSurface(shape, cell / 2, point => {
    cells[placeOf(point)] = 1
  })

  const steps = [1, -1, width, -width, width * height, -width * height]
  const ways = [0]
  cells[0] = 2
  while (ways.length > 0) {
    const at = ways.pop()!
    const x = at % width
    for (const step of steps) {
      const next = at + step
      // A step off the end of a row comes out at the other side.
      if ((step === 1 && x === width - 1) || (step === -1 && x === 0)) continue
      const y = Math.floor(at / width) % height
      if ((step === width && y === height - 1) || (step === -width && y === 0)) continue
      if (cells[next] !== 0) continue
      cells[next] = 2
      ways.push(next)
    }
  }
  return cells.reduce((sum, state) => sum + (state === 2 ? 0 : 1), 0)
}

/** Touches points all over each triangle, no further apart than the step. */
function markSurface(
  { positions, indices }: Triangles,
  step: number,
  mark: (at: number[]) => void,
) {
  const corner = (index: number) => {
    const at = indices[index]! * 3
    return [positions[at]!, positions[at + 1]!, positions[at + 2]!]
  }
  for (let at = 0; at < indices.length; at += 3) {
    const [a, b, c] = [corner(at), corner(at + 1), corner(at + 2)]
    const length = (from: number[], to: number[]) =>
      Math.hypot(...from.map((value, axis) => to[axis]! - value))
    const rows = Math.max(1, Math.ceil(Math.max(length(a, b), length(a, c), length(b, c)) / step))
    for (let row = 0; row <= rows; row++) {
      for (let column = 0; column <= rows - row; column++) {
        const [u, v] = [row / rows, column / rows]
        mark(a.map((value, axis) => value + (b[axis]! - value) * u + (c[axis]! - value) * v))
      }
    }
  }
}
