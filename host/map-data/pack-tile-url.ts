/** One tile in a pack of many, named by its place and its content. */
export interface PackTileRequest {
  packUrl: string
  offset: number
  length: number
  hash: string
}

/** A tile takes a few hundred kilobytes. */
const longestTile = 8 * 1024 * 1024
const packPath = /\/(imagery|terrain)-packs\/[0-9a-f]{64}(\.pack)?$/

export function parsePackTileUrl(text: string): PackTileRequest | undefined {
  const url = parseAddress(text, 'tile')
  const range = /^\/(\d+)\/(\d+)$/.exec(url?.pathname ?? '')
  if (!url || !range) return undefined
  return tileIn(url, Number(range[1]), Number(range[2]), url.searchParams.get('hash'))
}

/** Several tiles of one pack: the address names the pack, and the list a place and a hash for each. */
export function parsePackTileList(text: string, list: unknown): PackTileRequest[] | undefined {
  const url = parseAddress(text, 'tiles')
  if (!url || !Array.isArray(list)) return undefined
  const tiles = list.map(entry => {
    const [offset, length, hash] = Array.isArray(entry) ? entry : []
    return tileIn(url, offset, length, hash)
  })
  return tiles.every(tile => tile !== undefined) ? tiles : undefined
}

function parseAddress(text: string, host: string): URL | undefined {
  if (!URL.canParse(text)) return undefined
  const url = new URL(text)
  return url.protocol === 'pack-tile:' && url.host === host ? url : undefined
}

function tileIn(
  { searchParams }: URL,
  offset: unknown,
  length: unknown,
  hash: unknown,
): PackTileRequest | undefined {
  const packUrl = searchParams.get('pack')
  if (typeof hash !== 'string' || !/^[0-9a-f]{64}$/.test(hash)) return undefined
  if (!packUrl || !URL.canParse(packUrl)) return undefined
  const pack = new URL(packUrl)
  if (!/^https?:$/.test(pack.protocol) || !packPath.test(pack.pathname)) return undefined
  if (!isPlace(offset) || !isPlace(length) || length === 0 || length > longestTile) return undefined
  return { packUrl, offset, length, hash }
}

const isPlace = (value: unknown): value is number =>
  Number.isSafeInteger(value) && (value as number) >= 0
