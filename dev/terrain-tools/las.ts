/** Writes points as an uncompressed LAS file, in millimetres. */

/** What a point lies on, as LiDAR surveys number it. */
export const pointClass = { unknown: 0, ground: 2, vegetation: 5 }

export type LasPoint = [x: number, y: number, z: number, kind: number]

const headerSize = 375
const recordSize = 30
const projectionUser = 'LASF_Projection'

/** The reference system is given as text, or as the keys of a GeoTIFF. */
export function writeLas(points: readonly LasPoint[], crs: string | Uint16Array): Uint8Array {
  const isText = typeof crs === 'string'
  const system = isText ? new TextEncoder().encode(`${crs}\0`) : new Uint8Array(crs.buffer)
  const start = headerSize + 54 + system.length
  const bytes = new Uint8Array(start + recordSize * points.length)
  const view = new DataView(bytes.buffer)
  bytes.set(new TextEncoder().encode('LASF'))
  view.setUint16(6, isText ? 16 : 0, true)
  bytes.set([1, 4], 24)
  view.setUint16(94, headerSize, true)
  view.setUint32(96, start, true)
  view.setUint32(100, 1, true)
  view.setUint8(104, 6)
  view.setUint16(105, recordSize, true)
  view.setBigUint64(247, BigInt(points.length), true)

  for (const axis of [0, 1, 2] as const) {
    const values = points.map(point => point[axis])
    const lowest = values.reduce((low, value) => Math.min(low, value))
    const highest = values.reduce((high, value) => Math.max(high, value))
    const offset = Math.floor(lowest)
    view.setFloat64(131 + 8 * axis, 0.001, true)
    view.setFloat64(155 + 8 * axis, offset, true)
    view.setFloat64(179 + 16 * axis, highest, true)
    view.setFloat64(187 + 16 * axis, lowest, true)
    for (const [index, value] of values.entries()) {
      view.setInt32(
        start + index * recordSize + 4 * axis,
        Math.round((value - offset) * 1000),
        true,
      )
    }
  }
  for (const [index, [, , , kind]] of points.entries()) {
    view.setUint8(start + index * recordSize + 16, kind)
  }

  bytes.set(new TextEncoder().encode(projectionUser), headerSize + 2)
  view.setUint16(headerSize + 18, isText ? 2112 : 34_735, true)
  view.setUint16(headerSize + 20, system.length, true)
  bytes.set(system, headerSize + 54)
  return bytes
}
