/**
 * Ids that come out the same whenever the same course is traced from the same rows, so that
 * stored edits keep finding their shapes. They hash what an entry is, never a counter.
 */

import { frameOf } from '../../geometry/canvas-projection'
import type { Frame } from '../../geometry/frame'
import { encodePreparedSources, type SourceIds } from './encode-sources'
import type { PointList, PreparedSources } from './prepared-sources'
import { pointsIdOf, unitAliasOf } from './source-refs'

type Words = [number, number, number, number]

const seed: Words = [1779033703, 3144134277, 1013904242, 2773480762]

/** The published 128-bit string hash of that name, over UTF-16 code units. */
export const cyrb128 = (text: string): Words => finished(mixedIn(text, seed))

/** The state of the hash after a further piece of text. */
function mixedIn(text: string, [h1, h2, h3, h4]: Words): Words {
  for (let index = 0; index < text.length; index++) {
    const unit = text.charCodeAt(index)
    h1 = h2 ^ Math.imul(h1 ^ unit, 597399067)
    h2 = h3 ^ Math.imul(h2 ^ unit, 2869860233)
    h3 = h4 ^ Math.imul(h3 ^ unit, 951274213)
    h4 = h1 ^ Math.imul(h4 ^ unit, 2716044179)
  }
  return [h1, h2, h3, h4]
}

function finished([h1, h2, h3, h4]: Words): Words {
  h1 = Math.imul(h3 ^ (h1 >>> 18), 597399067)
  h2 = Math.imul(h4 ^ (h2 >>> 22), 2869860233)
  h3 = Math.imul(h1 ^ (h3 >>> 17), 951274213)
  h4 = Math.imul(h2 ^ (h4 >>> 19), 2716044179)
  h1 ^= h2 ^ h3 ^ h4
  return [h1 >>> 0, (h2 ^ h1) >>> 0, (h3 ^ h1) >>> 0, (h4 ^ h1) >>> 0]
}

function contentHash64(value: unknown): string {
  const [first, second] = cyrb128(JSON.stringify(value))
  return [first, second].map(word => word.toString(16).padStart(8, '0')).join('')
}

const digits = Array.from('0123456789abcdef', digit => digit.charCodeAt(0))
const uuid = Array.from('00000000-0000-0000-0000-000000000000', sign => sign.charCodeAt(0))
const places = [...uuid.keys()].filter(place => uuid[place] === digits[0])

/**
 * Shaped like a UUID of version 8. A course has tens of thousands of ids, and putting them together
 * from pieces of text was the slowest part of them.
 */
function uuidText([first, second, third, fourth]: Words): string {
  const words = [first, (second & ~0xf000) | 0x8000, (third & 0x3fffffff) | 0x80000000, fourth]
  for (let index = 0; index < places.length; index++) {
    uuid[places[index]!] = digits[(words[index >> 3]! >>> (28 - 4 * (index & 7))) & 15]!
  }
  return String.fromCharCode(...uuid)
}

/** The text that is hashed is a JSON list, of which all ids of a course have the beginning in common. */
function stableIdsIn(courseId: string): (key: string, repeat: number) => string {
  const start = mixedIn(`[${JSON.stringify(courseId)}`, seed)
  return (key, repeat) => uuidText(finished(mixedIn(`,${JSON.stringify(key)},"${repeat}"]`, start)))
}

/** `repeat` tells entries of one key apart. */
export const stableIdText = (courseId: string, key: string, repeat: number): string =>
  stableIdsIn(courseId)(key, repeat)

export function pointListKey({ shape, osmSource, osmRef, points }: Omit<PointList, 'id'>): string {
  if (shape) return `s|${shape.shapeId}|${shape.ring}`
  if (osmSource) {
    return `m|${osmSource.elementRef}|${osmSource.memberRef}|${osmSource.memberRole}`
  }
  return osmRef ? `r|${osmRef}` : `p|${contentHash64(points)}`
}

export function stableIds(courseId: string): SourceIds {
  const idOf = stableIdsIn(courseId)
  const repeats = new Map<string, number>()
  const nextId = (key: string) => {
    const repeat = repeats.get(key) ?? 0
    repeats.set(key, repeat + 1)
    return idOf(key, repeat)
  }
  const keyOfPointList = new Map<string, string>()
  return {
    ofPointList: list => {
      const key = pointListKey(list)
      const id = nextId(`pts|${key}`)
      keyOfPointList.set(id, key)
      return id
    },
    ofUnit: ({ slot, value }) => nextId(`unit|${slot}|${unitIdentity(value, keyOfPointList)}`),
  }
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
  const sources = encodePreparedSources(trace, stableIds(courseId.toLowerCase()))
  return { sources, frame: frameOf(input) }
}
