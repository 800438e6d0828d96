import { addTo } from '../../course/basics/add-to'

/**
 * The stale files that stand in the way of each wanted path: a file where a folder is needed, or
 * files in a folder whose name is now a file's.
 */
export function findPathConflicts(
  stale: ReadonlySet<string>,
  wanted: ReadonlySet<string>,
): Map<string, string[]> {
  const conflicts = new Map<string, string[]>()
  if (stale.size === 0) return conflicts
  for (const path of stale) {
    for (const folder of foldersOf(path)) if (wanted.has(folder)) addTo(conflicts, folder, path)
  }
  for (const path of wanted) {
    for (const folder of foldersOf(path)) if (stale.has(folder)) addTo(conflicts, path, folder)
  }
  return conflicts
}

function* foldersOf(path: string) {
  for (let end = path.lastIndexOf('/'); end > 0; end = path.lastIndexOf('/', end - 1)) {
    yield path.slice(0, end)
  }
}
