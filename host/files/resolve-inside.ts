import { isAbsolute, relative, resolve } from 'node:path'

/** The absolute path when it lies inside the folder (the folder itself does not); else none. */
export function resolveInside(folder: string, path: string): string | undefined {
  const absolute = resolve(folder, path)
  const inside = relative(folder, absolute)
  return inside === '' || inside.startsWith('..') || isAbsolute(inside) ? undefined : absolute
}
