/** Writes heights as a GeoTIFF, uncompressed and in one piece. */
import type { Point } from '../../course/geometry/point'
import type { HeightGrid } from './ground'

const short = { id: 3, size: 2, write: 'setUint16' } as const
const long = { id: 4, size: 4, write: 'setUint32' } as const
const double = { id: 12, size: 8, write: 'setFloat64' } as const
type FieldType = typeof short | typeof long | typeof double

export function writeGeoTiff(
  { width, height, heights }: HeightGrid,
  place: {
    /** An EPSG code, of a projection or of degrees. */
    crs?: number
    /** The north-west corner of the first cell. */
    corner: Point
    cell: Point
  },
): Uint8Array {
  const { crs = 0 } = place
  const isGeographic = crs >= 4000 && crs < 5000
  const geoKeys = [
    [1, 1, 0, 3],
    [1024, 0, 1, isGeographic ? 2 : 1],
    [1025, 0, 1, 1],
    [isGeographic ? 2048 : 3072, 0, 1, crs],
  ].flat()
  const entries: [tag: number, type: FieldType, values: number[]][] = [
    [256, long, [width]],
    [257, long, [height]],
    [258, short, [32]],
    [259, short, [1]],
    [262, short, [1]],
    [273, long, [0]],
    [277, short, [1]],
    [278, long, [height]],
    [279, long, [heights.byteLength]],
    [339, short, [3]],
    [33550, double, [...place.cell, 0]],
    [33922, double, [0, 0, 0, ...place.corner, 0]],
  ]
  if (crs) entries.push([34735, short, geoKeys])
  const listed = 8 + 2 + 12 * entries.length + 4
  const extra = entries.reduce((sum, [, type, values]) => {
    const size = type.size * values.length
    return sum + (size > 4 ? size : 0)
  }, 0)
  const start = Math.ceil((listed + extra) / 8) * 8
  const bytes = new Uint8Array(start + heights.byteLength)
  const view = new DataView(bytes.buffer)

  view.setUint16(0, 0x4949)
  view.setUint16(2, 42, true)
  view.setUint32(4, 8, true)
  view.setUint16(8, entries.length, true)
  let free = listed
  for (const [index, [tag, type, values]] of entries.entries()) {
    const entry = 10 + 12 * index
    view.setUint16(entry, tag, true)
    view.setUint16(entry + 2, type.id, true)
    view.setUint32(entry + 4, values.length, true)
    let at = entry + 8
    if (type.size * values.length > 4) {
      view.setUint32(at, free, true)
      at = free
      free += type.size * values.length
    }
    const written = tag === 273 ? [start] : values
    for (const [place, value] of written.entries()) {
      view[type.write](at + place * type.size, value, true)
    }
  }
  bytes.set(new Uint8Array(heights.buffer, heights.byteOffset, heights.byteLength), start)
  return bytes
}
