/** Whether two stored values mean the same, however their members are ordered or left out. */
import { isPlainObject } from '../../catalogs/json-value'

/** Centimetres; a field that holds its default counts as not set. */
export const spacingDefaults: ReadonlyMap<string, number> = new Map([
  ['treeSpacingCm', 700],
  ['spacingCm', 500],
])

export function canonicalValue(value: unknown): unknown {
  return canonical(value, spacingDefaults)
}

function canonical(value: unknown, defaults?: ReadonlyMap<string, number>): unknown {
  if (Array.isArray(value)) return value.map(entry => canonical(entry))
  if (!isPlainObject(value)) return value ?? null
  return Object.fromEntries(
    Object.keys(value)
      .sort()
      .filter(key => (value[key] ?? null) !== null && value[key] !== defaults?.get(key))
      .map(key => [key, canonical(value[key])]),
  )
}

export const sameJson = (a: unknown, b: unknown) =>
  JSON.stringify(a ?? null) === JSON.stringify(b ?? null)

export const sameCanonical = (a: unknown, b: unknown) =>
  sameJson(canonicalValue(a), canonicalValue(b))

export const sameField = (field: string, a: unknown, b: unknown) =>
  sameCanonical({ [field]: a }, { [field]: b })
