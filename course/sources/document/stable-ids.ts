/**
 * Ids that come out the same whenever the same course is traced from the same rows, so that
 * stored edits keep finding their shapes. They hash what an entry is, never a counter.
 */

import { frameOf } from '../../geometry/canvas-projection'
import type { Frame } from '../../geometry/frame'
import type { PointList, PreparedSources, SourceUnit } from './document'
import { encodePreparedSources } from './encode-sources'
import { pointsIdOf, refersToUnit, remapSourceRefs, unitAliasOf } from './source-refs'

/** The published 128-bit string hash of that name, over UTF-16 code units. */
export function cyrb128(text: string): [number, number, number, number] {
  let h1 = 1779033703
  let h2 = 3144134277
  let h3 = 1013904242
  let h4 = 2773480762
  for (let index = 0; index < text.length; index++) {
    const unit = text.charCodeAt(index)
    h1 = h2 ^ Math.imul(h1 ^ unit, 597399067)
    h2 = h3 ^ Math.imul(h2 ^ unit, 2869860233)
    h3 = h4 ^ Math.imul(h3 ^ unit, 951274213)
    h4 = h1 ^ Math.imul(h4 ^ unit, 2716044179)
  }
  h1 = Math.imul(h3 ^ (h1 >>> 18), 597399067)
  h2 = Math.imul(h4 ^ (h2 >>> 22), 2869860233)
  h3 = Math.imul(h1 ^ (h3 >>> 17), 951274213)
  h4 = Math.imul(h2 ^ (h4 >>> 19), 2716044179)
  h1 ^= h2 ^ h3 ^ h4
  return [h1 >>> 0, (h2 ^ h1) >>> 0, (h3 ^ h1) >>> 0, (h4 ^ h1) >>> 0]
}

const hexBytes = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, '0'))

// A course has tens of thousands of ids, and number formatting was the slowest part of them.
const hexWord = (word: number) =>
  hexBytes[word >>> 24]! +
  hexBytes[(word >>> 16) & 255]! +
  hexBytes[(word >>> 8) & 255]! +
  hexBytes[word & 255]!

function contentHash64(value: unknown): string {
  const [first, second] = cyrb128(JSON.stringify(value))
  return hexWord(first) + hexWord(second)
}

/** Shaped like a UUID of version 8. `repeat` tells entries of one key apart. */
export function stableIdText(courseId: string, key: string, repeat: string): string {
  const hex = cyrb128(JSON.stringify([courseId, key, repeat]))
    .map(hexWord)
    .join('')
  const variant = ((Number.parseInt(hex.charAt(16), 16) & 3) | 8).toString(16)
  return [
    hex.slice(0, 8),
    hex.slice(8, 12),
    `8${hex.slice(13, 16)}`,
    variant + hex.slice(17, 20),
    hex.slice(20),
  ].join('-')
}

export function pointListKey({ shape, osmSource, osmRef, points }: Omit<PointList, 'id'>): string {
  if (shape) return `s|${shape.shapeId}|${shape.ring}`
  if (osmSource) {
    return `m|${osmSource.elementRef}|${osmSource.memberRef}|${osmSource.memberRole}`
  }
  return osmRef ? `r|${osmRef}` : `p|${contentHash64(points)}`
}

export function assignStableIds(document: PreparedSources, courseId: string): PreparedSources {
  const repeats = new Map<string, number>()
  const nextId = (key: string) => {
    const repeat = repeats.get(key) ?? 0
    repeats.set(key, repeat + 1)
    return stableIdText(courseId, key, String(repeat))
  }

  const pointListIds = new Map<string, string>()
  const keyOfPointList = new Map<string, string>()
  const pointLists = document.pointLists.map(list => {
    const key = pointListKey(list)
    const id = nextId(`pts|${key}`)
    pointListIds.set(list.id, id)
    keyOfPointList.set(id, key)
    return { ...list, id }
  })

  const unitIds = new Map<string, string>()
  const rewritten = ({ slot, value }: SourceUnit) => {
    const copy = remapSourceRefs(value, pointListIds, unitIds)
    return slot === 'groundSettings' ? withShapeId(copy, pointListIds) : copy
  }
  const renamed = document.units.map(unit => {
    const value = rewritten(unit)
    const id = nextId(`unit|${unit.slot}|${unitIdentity(value, keyOfPointList)}`)
    unitIds.set(unit.id, id)
    return { id, slot: unit.slot, value }
  })
  // A unit may refer to a later one, whose new id was not known above.
  const units = renamed.map((unit, index) => {
    const original = document.units[index]!
    return refersToUnit(original.value) ? { ...unit, value: rewritten(original) } : unit
  })
  const context = remapSourceRefs(document.context, pointListIds, unitIds)
  return { ...document, context: context as PreparedSources['context'], units, pointLists }
}

/** A ground setting names the shape it holds for by point-list id, as plain text. */
function withShapeId(setting: unknown, pointListIds: ReadonlyMap<string, string>): unknown {
  if (typeof setting !== 'object' || setting === null || !('shape' in setting)) return setting
  const id = typeof setting.shape === 'string' ? pointListIds.get(setting.shape) : undefined
  return id === undefined ? setting : { ...setting, shape: id }
}

function unitIdentity(value: unknown, keyOfPointList: ReadonlyMap<string, string>): string {
  const alias = unitAliasOf(value)
  if (alias !== null) return `a|${alias}`
  if (typeof value === 'object' && value !== null && 'osmRef' in value && !Array.isArray(value)) {
    if (typeof value.osmRef === 'string') return `r|${value.osmRef}`
  }
  const pointList = firstPointListRef(value)
  if (pointList !== null) return `l|${keyOfPointList.get(pointList) ?? pointList}`
  return `c|${contentHash64(value)}`
}

function firstPointListRef(value: unknown): string | null {
  if (typeof value !== 'object' || value === null) return null
  const id = pointsIdOf(value)
  if (id !== null) return id
  for (const key of Object.keys(value)) {
    const found = firstPointListRef((value as Record<string, unknown>)[key])
    if (found !== null) return found
  }
  return null
}

/** The body that a course's trace is answered with. */
export function prepareCourseSources(
  courseId: string,
  input: Frame,
  trace: object,
): { sources: PreparedSources; frame: Frame } {
  // The encoder only writes what JSON can hold, so the document needs no cleaning.
  const sources = assignStableIds(encodePreparedSources(trace), courseId.toLowerCase())
  return { sources, frame: frameOf(input) }
}
