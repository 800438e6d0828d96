/**
 * Remembers what was worked out for a record as long as the record lives. Shapes are never
 * changed in place, so what is remembered stays true.
 */
export function perRecord<Key extends object, Value>(work: (record: Key) => Value) {
  const known = new WeakMap<Key, { value: Value }>()
  return (record: Key): Value => {
    const found = known.get(record)
    if (found) return found.value
    const value = work(record)
    known.set(record, { value })
    return value
  }
}
