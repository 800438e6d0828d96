/** Lets members of a record be made when they are first read; they can be written as usual. */
export function lazily<Known extends object, Late extends object>(
  record: Known,
  make: { [Key in keyof Late]: () => Late[Key] },
): Known & Late {
  for (const key of Object.keys(make) as (keyof Late)[]) {
    const settle = (value: unknown) =>
      Object.defineProperty(record, key, { value, writable: true, enumerable: true })
    Object.defineProperty(record, key, {
      configurable: true,
      enumerable: true,
      get() {
        const value = make[key]()
        settle(value)
        return value
      },
      set: settle,
    })
  }
  return record as Known & Late
}
