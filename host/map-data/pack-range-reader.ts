import { groupPackRanges, type PackRangeGroup } from './pack-ranges'
import type { PackTileRequest } from './pack-tile-url'

export type TileReader = (tile: PackTileRequest) => Promise<Uint8Array>

interface Read {
  tile: PackTileRequest
  resolve(bytes: Uint8Array): void
  reject(error: unknown): void
}

async function fetchGroup(group: PackRangeGroup<Read>, fetcher: typeof fetch): Promise<void> {
  const { pack, start, end, tiles } = group
  try {
    const response = await fetcher(pack, { headers: { Range: `bytes=${start}-${end - 1}` } })
    if (response.status !== 206 && response.status !== 200) {
      await response.body?.cancel()
      throw new Error(`pack: HTTP ${response.status}`)
    }
    // A server without ranges sends the whole pack.
    const base = response.status === 200 ? start : 0
    const range = await readRange(response, base, end - start)
    for (const { read, at, length } of tiles) read.resolve(range.slice(at, at + length))
  } catch (error) {
    for (const { read } of tiles) read.reject(error)
  }
}

/** Reads no further than the range: another player's picture may name a pack that never ends. */
async function readRange({ body }: Response, base: number, span: number): Promise<Uint8Array> {
  const range = new Uint8Array(span)
  let received = 0
  for await (const piece of body ?? []) {
    const at = received - base
    range.set(piece.subarray(Math.max(0, -at), span - at), Math.max(0, at))
    received += piece.length
    if (received >= base + span) return range
  }
  throw new Error(`pack: ${received} bytes for a ${span} byte range`)
}

/** Reads tiles from packs over the network: those asked for together come in few requests. */
export function createPackRangeReader({
  fetch: fetcher = fetch,
  windowMs = 8,
  maxGap = 65_536,
  cacheBytes = 100_663_296,
} = {}): TileReader {
  const cache = new Map<string, Uint8Array>()
  const inFlight = new Map<string, Promise<Uint8Array>>()
  const pending = new Map<string, Read[]>()
  let cachedBytes = 0

  const flush = (pack: string) => {
    const reads = pending.get(pack) ?? []
    pending.delete(pack)
    const place = ({ tile }: Read) => ({ pack, offset: tile.offset, length: tile.length })
    for (const group of groupPackRanges(reads, place, { maxGap })) fetchGroup(group, fetcher)
  }

  const keep = (key: string, bytes: Uint8Array) => {
    cache.set(key, bytes)
    cachedBytes += bytes.length
    for (const [oldest, old] of cache) {
      if (cachedBytes <= cacheBytes) break
      cache.delete(oldest)
      cachedBytes -= old.length
    }
  }

  return tile => {
    const key = `${tile.packUrl}#${tile.offset}+${tile.length}`
    const cached = cache.get(key)
    if (cached) {
      cache.delete(key)
      cache.set(key, cached)
      return Promise.resolve(cached)
    }
    const running = inFlight.get(key)
    if (running) return running
    const read = new Promise<Uint8Array>((resolve, reject) => {
      const reads = pending.get(tile.packUrl)
      if (reads) {
        reads.push({ tile, resolve, reject })
      } else {
        pending.set(tile.packUrl, [{ tile, resolve, reject }])
        setTimeout(() => flush(tile.packUrl), windowMs)
      }
    }).then(bytes => {
      keep(key, bytes)
      return bytes
    })
    inFlight.set(key, read)
    const done = () => inFlight.delete(key)
    read.then(done, done)
    return read
  }
}
