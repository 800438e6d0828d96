type Compare = (a: unknown, b: unknown) => boolean

/**
 * Whether two records or lists hold the same, whoever made them. What is neither, such as a file, is itself only.
 * Members are compared in the same way, or as `isSameMember` does.
 */
export function isSame(a: unknown, b: unknown, isSameMember: Compare = isSame): boolean {
  if (Object.is(a, b)) return true
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((entry, index) => isSameMember(entry, b[index]))
  }
  if (!isRecord(a) || !isRecord(b)) return false
  const keys = Object.keys(a)
  return (
    keys.length === Object.keys(b).length &&
    keys.every(key => Object.hasOwn(b, key) && isSameMember(a[key], b[key]))
  )
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype
