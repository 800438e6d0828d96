import type { Ring } from './point'

export type JsonRecord = Record<string, unknown>

/** A record as JSON has them: no list, and no instance of any class. */
export function isPlainObject(value: unknown): value is JsonRecord {
  if (typeof value !== 'object' || value === null) return false
  const prototype = Object.getPrototypeOf(value)
  return prototype === Object.prototype || prototype === null
}

/**
 * The record with every value passed through `change`; a key named "__proto__" stays an
 * ordinary key, which plain assignment would lose.
 */
export function mapRecord(
  record: object,
  change: (value: unknown, key: string) => unknown,
): JsonRecord {
  return Object.fromEntries(
    Object.entries(record).map(([key, value]) => [key, change(value, key)] as const),
  )
}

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
  if (Array.isArray(value)) return Array.from(value, entry => copy(entry) ?? null)
  if (!isPlainObject(value)) return throughText(value)
  const entries: [string, unknown][] = []
  for (const [key, member] of Object.entries(value)) {
    const copied = copy(member)
    if (copied !== undefined) entries.push([key, copied])
  }
  return Object.fromEntries(entries)
}

function throughText(value: unknown): unknown {
  const text = JSON.stringify(value)
  return text === undefined ? undefined : JSON.parse(text)
}
