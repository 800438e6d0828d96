/**
 * The 16-bit heightmap: a square grid over the canvas, row after row from the north edge,
 * unsigned little-endian samples between a lowest and a highest height kept beside them.
 */

import type { Point } from '../../geometry/point'
import type { CanvasHeightmap } from './canvas-heightmap'
import { slopeOf } from './canvas-heightmap'

export interface Heightmap16 {
  buffer: ArrayBuffer
  minMeters: number
  maxMeters: number
}

const highestValue = 65535

type HeightSource = { height: (lon: number, lat: number) => number }
type Unproject = (x: number, y: number) => Point

export function encodeHeightmap16(
  source: HeightSource,
  unproject: Unproject,
  canvasSize: number,
  side: number,
): Heightmap16 {
  const rows = encodeHeightmapRows(source, unproject, canvasSize, side)
  let next = rows.next()
  while (!next.done) next = rows.next()
  return next.value
}

/** The same, with a pause after each row for those who must not be held up by millions of samples. */
export function* encodeHeightmapRows(
  source: HeightSource,
  unproject: Unproject,
  canvasSize: number,
  side: number,
): Generator<void, Heightmap16> {
  const heights = new Float64Array(side * side)
  let min = Number.POSITIVE_INFINITY
  let max = Number.NEGATIVE_INFINITY
  for (let row = 0; row < side; row++) {
    for (let column = 0; column < side; column++) {
      const x = (column / (side - 1)) * canvasSize
      const y = (row / (side - 1)) * canvasSize
      const height = source.height(...unproject(x, y))
      heights[row * side + column] = height
      if (!Number.isFinite(height)) continue
      if (height < min) min = height
      if (height > max) max = height
    }
    yield
  }
  if (min > max) {
    min = 0
    max = 1
  }
  const span = Math.max(1e-6, max - min)
  const buffer = new ArrayBuffer(2 * side * side)
  const samples = new DataView(buffer)
  for (let index = 0; index < heights.length; index++) {
    const height = heights[index]!
    const value = Number.isFinite(height) ? Math.round(((height - min) / span) * highestValue) : 0
    samples.setUint16(2 * index, value, true)
    if (index % side === 0) yield
  }
  return { buffer, minMeters: min, maxMeters: max }
}

export function readRawHeightmap(
  bytes: Uint8Array | ArrayBuffer,
  frame: { canvasSizeMeters: number; minMeters: number; maxMeters: number },
): CanvasHeightmap {
  const { canvasSizeMeters, minMeters, maxMeters } = frame
  const size = Math.round(Math.sqrt(bytes.byteLength / 2))
  if (size < 2 || 2 * size * size !== bytes.byteLength) {
    // Read with a guessed side, a cut-off file would pass for sheared ground.
    throw new Error(`a heightmap is a square of 16-bit samples, not ${bytes.byteLength} bytes`)
  }
  const samples =
    bytes instanceof ArrayBuffer
      ? new DataView(bytes)
      : new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const at = (column: number, row: number) => samples.getUint16(2 * (row * size + column), true)
  const steps = (size - 1) / canvasSizeMeters
  const metresPerValue = (maxMeters - minMeters) / highestValue

  const sample = (x: number, y: number) => {
    const column = Math.min(size - 1, Math.max(0, x * steps))
    const row = Math.min(size - 1, Math.max(0, y * steps))
    const left = Math.min(size - 2, Math.floor(column))
    const top = Math.min(size - 2, Math.floor(row))
    const right = column - left
    const down = row - top
    const value =
      (at(left, top) * (1 - right) + at(left + 1, top) * right) * (1 - down) +
      (at(left, top + 1) * (1 - right) + at(left + 1, top + 1) * right) * down
    return minMeters + value * metresPerValue
  }
  const metresPerPixel = canvasSizeMeters / (size - 1)
  return {
    size,
    canvasSizeMeters,
    metersPerPixel: metresPerPixel,
    minMeters,
    maxMeters,
    sample,
    slopeDegrees: slopeOf(sample, canvasSizeMeters, metresPerPixel),
  }
}
