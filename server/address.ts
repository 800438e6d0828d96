/** Builds request paths in which every value from outside is percent-encoded. */

type Value = string | number | boolean

/** A template whose values are encoded: path`/api/courses/${id}`. */
export function path(parts: TemplateStringsArray, ...values: Value[]): string {
  return parts.reduce(
    (text, part, index) => text + encodeURIComponent(String(values[index - 1])) + part,
  )
}

/**
 * The query string, in the order of the record, without keys that have no value.
 * A list is joined by plain commas, which URLSearchParams would encode.
 */
export function query(record: Record<string, Value | readonly Value[] | null | undefined>) {
  const pairs = Object.entries(record).flatMap(([key, value]) => {
    if (value === undefined || value === null) return []
    const values = Array.isArray(value) ? value : [value]
    return `${key}=${values.map(one => encodeURIComponent(String(one))).join(',')}`
  })
  return pairs.length > 0 ? `?${pairs.join('&')}` : ''
}

/** Drops filters left blank in a form, but keeps false and 0. */
export function filled<T extends object>(filters: T): T {
  return Object.fromEntries(Object.entries(filters).filter(([, value]) => value !== '')) as T
}
