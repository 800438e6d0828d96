import { textHash } from '../geometry/text-hash'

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

const hexHash = (text: string, start?: number) =>
  (textHash(text, start) >>> 0).toString(16).padStart(8, '0')

/** Names a set of elevation files, in whatever order, in the shared terrain cache. */
export function elevationDatasetKey(items: readonly ElevationItem[]): string {
  const names = items.map(nameOf).filter(name => name !== '')
  const text = names.sort().join('\n')
  return hexHash(text) + hexHash(text, 2538058380)
}
