import type { Point, Ring } from '../geometry/point'

export type JsonRecord = Record<string, unknown>

/** The value that the text holds; undefined when it is not JSON. */
export function parseJson(text: string | null | undefined): unknown {
  // Most map elements lack the tag that is asked for, and failing to parse takes long.
  if (!text) return undefined
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** A record as JSON has them: no list, and no instance of any class. */
export function isPlainObject(value: unknown): value is JsonRecord {
  if (typeof value !== 'object' || value === null) return false
  const prototype = Object.getPrototypeOf(value)
  return prototype === Object.prototype || prototype === null
}

/**
 * The record with every value passed through `change`; members it gives nothing for are left
 * out. Courses have hundreds of thousands of small records, so no lists are built on the way.
 */
export function mapRecord(
  record: object,
  change: (value: unknown, key: string) => unknown,
): JsonRecord {
  const result: JsonRecord = {}
  for (const key of Object.keys(record)) {
    const value = change((record as JsonRecord)[key], key)
    if (value === undefined) continue
    // Plain assignment would change the prototype instead.
    if (key === '__proto__') Object.defineProperty(result, key, { ...ordinary, value })
    else result[key] = value
  }
  return result
}

const ordinary = { writable: true, enumerable: true, configurable: true }

/** A non-empty list of number pairs; a bare pair is none. */
export function isPointArray(value: unknown): value is Ring {
  return Array.isArray(value) && value.length > 0 && everyEntry(value, isPair)
}

export function isPair(value: unknown): value is [number, number] {
  return (
    Array.isArray(value) &&
    value.length === 2 &&
    typeof value[0] === 'number' &&
    typeof value[1] === 'number'
  )
}

/** A pair that can be a place: neither number is NaN or infinite. */
export function isPlace(value: unknown): value is Point {
  return isPair(value) && value.every(Number.isFinite)
}

/** Unlike `every`, it also looks at the holes of a sparse list. */
function everyEntry(list: unknown[], test: (value: unknown) => boolean): boolean {
  for (let index = 0; index < list.length; index++) if (!test(list[index])) return false
  return true
}

/** What writing the value as JSON and reading it back gives, without the text in between. */
export function jsonSafeCopy<T>(value: T): T {
  return copy(value) as T
}

function copy(value: unknown): unknown {
  switch (typeof value) {
    case 'number':
      // Adding 0 turns negative zero into zero.
      return Number.isFinite(value) ? value + 0 : null
    case 'string':
    case 'boolean':
      return value
    case 'object':
      break
    case 'bigint':
      return throughText(value)
    default:
      return undefined
  }
  if (value === null) return null
  if ('toJSON' in value && typeof value.toJSON === 'function') return throughText(value)
  if (Array.isArray(value)) {
    const list: unknown[] = []
    for (const entry of value) list.push(copy(entry) ?? null)
    return list
  }
  return isPlainObject(value) ? mapRecord(value, copy) : throughText(value)
}

function throughText(value: unknown): unknown {
  const text = JSON.stringify(value)
  return text === undefined ? undefined : JSON.parse(text)
}
