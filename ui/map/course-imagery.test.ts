// @vitest-environment happy-dom
import { QueryClient } from '@tanstack/react-query'
import { beforeEach, expect, test, vi } from 'vitest'
import { saveSession } from '../frame/session'

vi.stubGlobal('__TESK_BUILD__', { apiBaseUrl: 'https://server.test/' })
const { courseImageryQuery, loadCourseImagery, mergeImageryManifests, packTileUrl } = await import(
  './course-imagery'
)
const { tileAffine } = await import('./imagery-tiles')

const replies = new Map<string, Response>()
vi.stubGlobal(
  'fetch',
  async (url: string) => replies.get(url) ?? new Response('{}', { status: 503 }),
)
vi.spyOn(console, 'error').mockImplementation(() => {})

beforeEach(() => {
  replies.clear()
  saveSession({
    user: { id: 'ann', email: 'ann@tesk.test', displayName: 'Ann', role: 'player' },
    tokens: { accessToken: 'token' },
  })
})

const hash = 'ab'.repeat(32)
const imagery = 'https://server.test/api/terrain/courses/c/imagery'

test('of a tile in two manifests the first counts, and the finest tiles come first', () => {
  const manifest = (pack: string, ...tiles: [number, number, number][]) => ({
    packs: ['unused', pack],
    sources: {
      esri: tiles.map(([z, x, y]): [number, number, number, string, number, number, number] => [
        z,
        x,
        y,
        hash,
        1,
        0,
        9,
      ]),
    },
  })
  const sources = mergeImageryManifests([
    manifest('new', [17, 10, 5], [18, 3, 7]),
    manifest('old', [18, 2, 7], [18, 3, 7]),
  ])
  expect(Object.keys(sources)).toEqual(['esri'])
  expect(sources.esri!.map(([z, x, y, , pack]) => `${z}/${x}/${y} ${pack}`)).toEqual([
    '18/2/7 old',
    '18/3/7 new',
    '17/10/5 new',
  ])
})

test('a tile has an address that a page can fetch and the host understands', async () => {
  const tile = [18, 1, 2, hash, 'p$&', 5, 7]
  replies.set(
    imagery,
    Response.json({ manifests: [{ url: 'https://store.test/m' }], packUrlTemplate: '/p/{pack}' }),
  )
  replies.set(
    'https://store.test/m',
    Response.json({ packs: ['p$&'], sources: { bing: [[18, 1, 2, hash, 0, 5, 7]] } }),
  )
  const loaded = await loadCourseImagery('c')
  expect(loaded!.sources.bing).toEqual([tile])
  const packUrl = 'https://server.test/p/p$&'
  const query = `/5/7?pack=${encodeURIComponent(packUrl)}&hash=${hash}`
  expect(packTileUrl({ packUrl, offset: 5, length: 7, hash })).toBe(`pack-tile://tile${query}`)
  expect(loaded!.urlOf(loaded!.sources.bing![0]!)).toBe(`https://pack-tile.localhost/tile${query}`)
})

test('a course without imagery has none; a manifest that fails, fails the load', async () => {
  replies.set(imagery, new Response('{}', { status: 404 }))
  expect(await loadCourseImagery('c')).toBeNull()
  replies.set(
    imagery,
    Response.json({ manifests: [{ url: 'https://x.test' }], packUrlTemplate: '' }),
  )
  await expect(loadCourseImagery('c')).rejects.toThrow("An imagery manifest didn't load (503)")
})

test('pictures that a course gets while it is open are there on the next step', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const cache = new QueryClient()
  const read = () => cache.fetchQuery(courseImageryQuery('c'))
  replies.set(imagery, new Response('{}', { status: 404 }))
  expect(await read()).toBeNull()
  replies.set(imagery, Response.json({ manifests: [], packUrlTemplate: '/p/{pack}' }))
  vi.setSystemTime(Date.now() + 20_000)
  expect(await read()).toMatchObject({ sources: {} })
  vi.useRealTimers()
})

test('a tile is laid on the canvas by its corner and its two edges', () => {
  const affine = tileAffine({ z: 1, x: 1, y: 0 }, (lon, lat) => [lon, -lat])
  const top = 85.0511287798066
  expect(affine.map(value => Math.round(value * 1e6) / 1e6 + 0)).toEqual(
    [0, -top, 180, 0, 0, top].map(value => Math.round(value * 1e6) / 1e6 + 0),
  )
})
