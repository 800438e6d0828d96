import type { RasterGrid } from './raster-grid'

/** Stands for "nothing found"; finite, so that sums and differences stay numbers. */
export const farDistance = 1e20

/** The exact distance in metres from every sample to the nearest marked one. */
export function distanceField({ w, h, cell }: RasterGrid, mask: Uint8Array): Float32Array {
  const field = new Float32Array(w * h)
  // First each column by itself, in steps: down from the last marked sample above ...
  for (let index = 0; index < field.length; index++) {
    if (mask[index] !== 0) continue
    field[index] = index < w ? Number.POSITIVE_INFINITY : field[index - w]! + 1
  }
  // ... and up from the one below. Each row is finished as soon as its columns are.
  const steps = new Float64Array(w).fill(Number.POSITIVE_INFINITY)
  const spread = rowSpreader(w, cell)
  for (let row = h - 1; row >= 0; row--) {
    const start = row * w
    for (let column = 0; column < w; column++) {
      steps[column] = Math.min(field[start + column]!, steps[column]! + 1)
    }
    spread(steps, field, start)
  }
  return field
}

/**
 * Carries the column distances of a row sideways. Seen along the row, each column's squared
 * distance is a parabola standing on it, and the lowest parabola at a sample is its answer.
 */
function rowSpreader(w: number, cell: number) {
  const feet = new Int32Array(w)
  const heights = new Float64Array(w)
  /** From where on each parabola is the lowest. */
  const starts = new Float64Array(w + 1)

  return (steps: Float64Array, field: Float32Array, start: number) => {
    let last = -1
    for (let column = 0; column < w; column++) {
      const step = steps[column]!
      if (step === Number.POSITIVE_INFINITY) continue
      const height = step * step
      let from = Number.NEGATIVE_INFINITY
      while (last >= 0) {
        const foot = feet[last]!
        const crossing = height + column * column - heights[last]! - foot * foot
        from = crossing / (2 * (column - foot))
        if (from > starts[last]!) break
        last--
      }
      if (last < 0) from = Number.NEGATIVE_INFINITY
      last++
      feet[last] = column
      heights[last] = height
      starts[last] = from
    }
    if (last < 0) {
      field.fill(Math.sqrt(farDistance) * cell, start, start + w)
      return
    }
    starts[last + 1] = Number.POSITIVE_INFINITY
    let lowest = 0
    for (let column = 0; column < w; column++) {
      while (starts[lowest + 1]! < column) lowest++
      const away = column - feet[lowest]!
      field[start + column] = Math.sqrt(away * away + heights[lowest]!) * cell
    }
  }
}
