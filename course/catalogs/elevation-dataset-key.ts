export interface ElevationItem {
  downloadURL?: unknown
  downloadUrl?: unknown
  _id?: unknown
  title?: unknown
  name?: unknown
}

// An empty address must not hide the fields after it: the file would be missing
// from the key, and different lists of files would share one stored terrain.
function nameOf(item: ElevationItem): string {
  const addresses = [item.downloadURL, item.downloadUrl].filter(value => typeof value === 'string')
  const name = [...addresses, item._id, item.title, item.name].find(value => (value ?? '') !== '')
  return String(name ?? '')
}

function hash(text: string, start: number): string {
  let value = start
  for (let i = 0; i < text.length; i++) value = Math.imul(value ^ text.charCodeAt(i), 16777619)
  return (value >>> 0).toString(16).padStart(8, '0')
}

/** Names a set of elevation files, in whatever order, in the shared terrain cache. */
export function elevationDatasetKey(items: readonly ElevationItem[]): string {
  const names = items.map(nameOf).filter(name => name !== '')
  const text = names.sort().join('\n')
  return hash(text, 2166136261) + hash(text, 2538058380)
}
