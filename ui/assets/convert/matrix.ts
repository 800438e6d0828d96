/** 4 by 4 matrices of 16 numbers, column by column, as glTF stores them. */
export type Matrix = readonly number[]

export const identity: Matrix = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1]

export const scaling = (factor: number): Matrix =>
  identity.map((value, index) => (index < 15 ? value * factor : value))

export const shifting = (x: number, y: number, z: number): Matrix => [
  ...identity.slice(0, 12),
  ...[x, y, z, 1],
]

/** First `b`, then `a`. */
export function multiply(a: Matrix, b: Matrix): Matrix {
  return identity.map((_, index) => {
    const column = index - (index % 4)
    let sum = 0
    for (let step = 0; step < 4; step++) sum += a[(index % 4) + step * 4]! * b[column + step]!
    return sum
  })
}

const cross = (matrix: Matrix, a: number, b: number) => [
  matrix[a + 1]! * matrix[b + 2]! - matrix[a + 2]! * matrix[b + 1]!,
  matrix[a + 2]! * matrix[b]! - matrix[a]! * matrix[b + 2]!,
  matrix[a]! * matrix[b + 1]! - matrix[a + 1]! * matrix[b]!,
]

/** Turns directions that stand on a surface, and keeps them standing on it when it is stretched. */
export function normalMatrix(matrix: Matrix): number[] {
  const side = mirrors(matrix) ? -1 : 1
  return [...cross(matrix, 4, 8), ...cross(matrix, 8, 0), ...cross(matrix, 0, 4)].map(
    value => value * side,
  )
}

/** A mirrored triangle shows its back. */
export function mirrors(matrix: Matrix): boolean {
  const [x, y, z] = cross(matrix, 4, 8) as [number, number, number]
  return matrix[0]! * x + matrix[1]! * y + matrix[2]! * z < 0
}
