import { isPlainObject, mapRecord } from '../../catalogs/json-value'

/** The same text for the same value, however its members are ordered. Nulls count. */
export function canonicalJson(value: unknown): string {
  return JSON.stringify(sorted(value))
}

function sorted(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(sorted)
  if (!isPlainObject(value)) return value
  const ordered = Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)))
  return mapRecord(ordered, sorted)
}
