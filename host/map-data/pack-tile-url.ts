/** One tile in a pack of many, named by its place and its content. */
export interface PackTileRequest {
  packUrl: string
  offset: number
  length: number
  hash: string
}

const packPath = /\/(imagery|terrain)-packs\/[0-9a-f]{64}(\.pack)?$/

export function parsePackTileUrl(text: string): PackTileRequest | undefined {
  if (!URL.canParse(text)) return undefined
  const url = new URL(text)
  if (url.protocol !== 'pack-tile:' || url.host !== 'tile') return undefined
  const range = /^\/(\d+)\/(\d+)$/.exec(url.pathname)
  const packUrl = url.searchParams.get('pack')
  const hash = url.searchParams.get('hash') ?? ''
  if (!range || !packUrl || !/^[0-9a-f]{64}$/.test(hash) || !URL.canParse(packUrl)) return undefined
  const pack = new URL(packUrl)
  if (!/^https?:$/.test(pack.protocol) || !packPath.test(pack.pathname)) return undefined
  const [offset, length] = [Number(range[1]), Number(range[2])]
  if (!Number.isSafeInteger(offset) || !Number.isSafeInteger(length) || length === 0) {
    return undefined
  }
  return { packUrl, offset, length, hash }
}
