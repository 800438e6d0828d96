/**
 * The yards, paths and placed buildings around a course as the game reads them: little-endian, with
 * every text once in a table. Texts 0 is the empty one.
 */
import type { Point } from '../geometry/point'
import type { SceneryRecord, SceneryShape } from '../sources/map/scenery'
import { ByteWriter, metresToCm } from './byte-writer'

const version = 2

/**
 * Compares code units and not by the rules of a language, so the order does not depend on the
 * machine's locale.
 */
const compareTexts = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)
/**
 * Compares in whole centimetres, as the file stores them. Points at 1.001 and 1.004 both count as
 * 100, and the next criterion decides.
 */
const comparePoints = (a: Point, b: Point) =>
  metresToCm(a[0]) - metresToCm(b[0]) || metresToCm(a[1]) - metresToCm(b[1])
/**
 * The last resort for records that tie on all else. It sees fields that the other criteria leave
 * out, and also the order in which a record lists its fields.
 */
const compareJson = (a: object, b: object) => compareTexts(JSON.stringify(a), JSON.stringify(b))
const firstPoint = ({ points }: SceneryShape): Point => points[0] ?? [0, 0]

/** The same scenery always gives the same file. */
export const sortScenery = ({ pieces, shapes, placements }: SceneryRecord): SceneryRecord => ({
  pieces: pieces.toSorted(
    (a, b) =>
      compareTexts(a.kind, b.kind) ||
      comparePoints(a.point, b.point) ||
      a.yawDeg - b.yawDeg ||
      compareJson(a, b),
  ),
  shapes: shapes.toSorted(
    (a, b) =>
      compareTexts(a.kind, b.kind) ||
      comparePoints(firstPoint(a), firstPoint(b)) ||
      a.points.length - b.points.length ||
      compareTexts(a.style ?? '', b.style ?? '') ||
      compareJson(a, b),
  ),
  placements: placements.toSorted(
    (a, b) => comparePoints(a.pivot, b.pivot) || compareTexts(a.mesh, b.mesh) || compareJson(a, b),
  ),
})

export function writeSceneryFile(scenery: SceneryRecord, canvasSize: number) {
  // Sorting comes before the texts are numbered, because their numbers follow the order of first
  // use.
  const { pieces, shapes: all, placements } = sortScenery(scenery)
  // Lots have a section of their own with other fields. Both filters keep the sorted order.
  const lots = all.filter(({ kind }) => kind === 'lot')
  const shapes = all.filter(({ kind }) => kind !== 'lot')
  const texts = new Map([['', 0]])
  // Gives a text its number and adds it if it is new. A missing text counts as the empty one,
  // number 0.
  const indexOf = (text = '') => {
    const known = texts.get(text)
    if (known !== undefined) return known
    texts.set(text, texts.size)
    return texts.size - 1
  }
  // These loops only fill the table. Every text used further down has to be entered here, since
  // one added after the table is written would have a number that the file does not explain.
  for (const { kind } of pieces) indexOf(kind)
  for (const { kind, style } of shapes) {
    indexOf(kind)
    indexOf(style)
  }
  for (const { edges } of lots) indexOf(edges)
  for (const { mesh, ref } of placements) {
    indexOf(mesh)
    indexOf(ref)
  }

  const file = new ByteWriter()
  const point = ([x, y]: Point) => {
    file.i32(metresToCm(x))
    file.i32(metresToCm(y))
  }
  // The count, then each point as its difference from the one before, starting from 0, 0.
  // Coordinates are rounded before they are subtracted, so that rounding errors cannot add up
  // along the list.
  const pointList = (points: readonly Point[]) => {
    file.u32(points.length)
    let [lastX, lastY] = [0, 0]
    for (const [x, y] of points) {
      const [cmX, cmY] = [metresToCm(x), metresToCm(y)]
      file.i32(cmX - lastX)
      file.i32(cmY - lastY)
      lastX = cmX
      lastY = cmY
    }
  }

  file.bytes(new TextEncoder().encode('TGSC'))
  file.u32(version)
  file.f64(canvasSize)
  file.u32(texts.size)
  for (const text of texts.keys()) {
    const bytes = new TextEncoder().encode(text)
    // The length is in bytes and not in characters: ü counts as 2.
    file.u32(bytes.length)
    file.bytes(bytes)
  }
  file.u32(pieces.length)
  for (const piece of pieces) {
    file.u32(indexOf(piece.kind))
    point(piece.point)
    file.f32(piece.yawDeg)
  }
  file.u32(shapes.length)
  // A missing width is written as 0 and a missing `plaza` as 0, so every shape has the same fields
  // before its points.
  for (const { kind, style, widthM = 0, plaza, points } of shapes) {
    file.u32(indexOf(kind))
    file.u32(indexOf(style))
    file.f32(widthM)
    file.u8(plaza ? 1 : 0)
    pointList(points)
  }
  file.u32(lots.length)
  for (const { edges, points, pad = [] } of lots) {
    file.u32(indexOf(edges))
    pointList(points)
    // Without their number, so that a reader cannot tell where the next lot begins. The game reads
    // the file so: only its makers can change this.
    for (const corner of pad) point(corner)
  }
  file.u32(placements.length)
  for (const { mesh, ref, pivot, front, mirrored } of placements) {
    file.u32(indexOf(mesh))
    file.u32(indexOf(ref))
    point(pivot)
    file.f32(front[0])
    file.f32(front[1])
    file.u8(mirrored ? 1 : 0)
  }
  return file.done()
}
