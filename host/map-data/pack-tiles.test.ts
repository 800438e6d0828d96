import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdtemp, readdir, stat, truncate, utimes } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { createPackRangeReader, type TileReader } from './pack-range-reader'
import { createPackTileDiskCache, packTileMaxAge, sweepPackTileCache } from './pack-tile-disk-cache'
import { servePackTileRequest } from './serve-pack-tile'

const hash = 'a'.repeat(64)
const packUrl = `https://cache.test/x/terrain-packs/${hash}.pack`
const pack = new Uint8Array(400_000).map((_, i) => (i * 7) % 251)
const hashOf = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex')
const tileAt = (offset: number, length: number) => ({
  packUrl,
  offset,
  length,
  hash: hashOf(pack.slice(offset, offset + length)),
})

function packServer({ ranges = true, short = 0 } = {}) {
  return vi.fn(async (_url: unknown, init?: RequestInit) => {
    const range = new Headers(init?.headers).get('range') ?? ''
    const [, start = 0, last = 0] = /bytes=(\d+)-(\d+)/.exec(range)?.map(Number) ?? []
    return ranges
      ? new Response(pack.slice(start, last + 1 - short), { status: 206 })
      : new Response(pack)
  })
}

test.each([
  ['with ranges', { ranges: true }],
  ['without ranges', { ranges: false }],
])('tiles asked for together come in few requests from a server %s', async (_name, server) => {
  const fetch = packServer(server)
  const read = createPackRangeReader({ fetch: fetch as never })
  const tiles = [tileAt(100_000, 500), tileAt(10, 100), tileAt(20_000, 300), tileAt(300_000, 9)]
  const found = await Promise.all([...tiles, tileAt(10, 100)].map(read))
  expect(found.slice(0, 4).map(hashOf)).toEqual(tiles.map(tile => tile.hash))
  expect(fetch.mock.calls.map(([, init]) => new Headers(init?.headers).get('range'))).toEqual([
    'bytes=10-20299',
    'bytes=100000-100499',
    'bytes=300000-300008',
  ])
  await read(tiles[0]!)
  expect(fetch).toHaveBeenCalledTimes(3)
})

test('a short answer fails its tiles, and the next read asks again', async () => {
  const fetch = packServer({ short: 1 })
  const read = createPackRangeReader({ fetch: fetch as never })
  await expect(read(tileAt(0, 10))).rejects.toThrow('pack: 9 bytes for a 10 byte range')
  fetch.mockImplementation(packServer())
  expect(await read(tileAt(0, 10))).toHaveLength(10)
})

test('of a pack that never ends, no more than the tile is read', async () => {
  let sent = 0
  const endless = new ReadableStream({
    pull(stream) {
      sent += 1000
      if (sent > 1e6) stream.error(new Error('read on and on'))
      else stream.enqueue(pack.slice(0, 1000))
    },
  })
  const read = createPackRangeReader({ fetch: async () => new Response(endless, { status: 206 }) })
  expect(await read(tileAt(0, 10))).toEqual(pack.slice(0, 10))
})

test('the disk keeps only bytes that are the tile named, until nobody has read them long', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tiles-'))
  const fromNetwork = vi.fn<TileReader>(async tile =>
    pack.slice(tile.offset, tile.offset + tile.length),
  )
  const read = createPackTileDiskCache(fromNetwork, folder)
  const tile = tileAt(5, 50)
  const wrong = { ...tileAt(60, 50), hash }
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await Promise.all([read(tile), read(tile), read(wrong)])
  const path = join(folder, tile.hash.slice(0, 2), tile.hash)
  await expect.poll(() => existsSync(path)).toBe(true)
  expect(await readdir(folder)).toEqual([tile.hash.slice(0, 2)])

  fromNetwork.mockClear()
  const old = new Date(Date.now() - packTileMaxAge - 1000)
  await utimes(path, old, old)
  expect(hashOf(await read(tile))).toBe(tile.hash)
  expect(fromNetwork).not.toHaveBeenCalled()
  await expect.poll(async () => (await stat(path)).mtimeMs).toBeGreaterThan(+old + 1000)
  await truncate(path, 20)
  expect(hashOf(await read(tile))).toBe(tile.hash)
  await expect.poll(async () => (await stat(path)).size).toBe(50)

  expect(await sweepPackTileCache(folder)).toBe(0)
  await utimes(path, old, old)
  expect(await sweepPackTileCache(folder)).toBe(1)
})

test('a list of tiles is answered with their bytes, one after the other', async () => {
  const read: TileReader = async ({ offset, length }) => pack.slice(offset, offset + length)
  const ask = (list: unknown) =>
    servePackTileRequest(
      new Request(`pack-tile://tiles?${new URLSearchParams({ pack: packUrl })}`, {
        method: 'POST',
        body: JSON.stringify(list),
      }),
      read,
    )
  const answered = await ask([
    [300, 2, hash],
    [0, 3, hash],
  ])
  expect([...new Uint8Array(await answered.arrayBuffer())]).toEqual([
    ...pack.slice(300, 302),
    ...pack.slice(0, 3),
  ])
  for (const bad of [null, [5], [[0, 3]], [[0, 0, hash]], [['0', 3, hash]], [[-1, 3, hash]]]) {
    expect((await ask(bad)).status).toBe(404)
  }
})

test('only well-formed tile addresses are read', async () => {
  const read: TileReader = async () => new Uint8Array([137, 80, 1])
  const address = (path: string, query: Record<string, string>) =>
    new Request(`pack-tile://tile/${path}?${new URLSearchParams(query)}`)
  const good = await servePackTileRequest(address('5/3', { pack: packUrl, hash }), read)
  expect([good.status, good.headers.get('content-type')]).toEqual([200, 'image/png'])
  const bad = [
    address('5/0', { pack: packUrl, hash }),
    address('5/3/', { pack: packUrl, hash }),
    address('5/3', { pack: packUrl, hash: hash.toUpperCase() }),
    address('5/3', { pack: packUrl.replace('https', 'ftp'), hash }),
    address('5/3', { pack: packUrl.replace('terrain-packs', 'packs'), hash }),
    address('5/99999999999999999999', { pack: packUrl, hash }),
    address('5/99999999999', { pack: packUrl, hash }),
  ]
  for (const request of bad) expect((await servePackTileRequest(request, read)).status).toBe(404)
})
