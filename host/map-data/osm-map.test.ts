import { createServer } from 'node:http'
import { afterEach, expect, test } from 'vitest'
import { listenOnLoopback } from '../../dev/listen-on-loopback'
import { createOsmMap } from './osm-map'

type Answer = { status?: number; body?: unknown; headers?: Record<string, string> }

const closing: (() => void)[] = []
afterEach(() => {
  for (const close of closing.splice(0)) close()
})

async function osmApi(answer: (box: number[], asked: number) => Answer) {
  const asked: string[] = []
  let running = 0
  let most = 0
  const server = createServer((request, response) => {
    const key = new URL(request.url ?? '', 'http://x').searchParams.get('bbox') ?? ''
    asked.push(key)
    most = Math.max(most, ++running)
    const {
      status = 200,
      body = { elements: [] },
      headers = {},
    } = answer(key.split(',').map(Number), asked.length)
    setTimeout(() => {
      running--
      response.writeHead(status, headers).end(JSON.stringify(body))
    }, 5)
  })
  closing.push(() => server.close())
  const apiBase = await listenOnLoopback(server)
  return { osmMap: createOsmMap({ apiBase, userAgent: 'test' }), asked, most: () => most }
}

const box = { minLon: 0, minLat: 0, maxLon: 0.4, maxLat: 0.4 }

test('boxes that are too large, empty or no numbers are refused unasked', async () => {
  const { osmMap, asked } = await osmApi(() => ({}))
  const bad = { ok: false, error: 'bad_bbox', status: 0 }
  expect(await osmMap({ ...box, maxLon: 0.6252, maxLat: 0.4 })).toEqual(bad)
  expect(await osmMap({ ...box, maxLon: 0 })).toEqual(bad)
  expect(await osmMap({ ...box, maxLat: Number.NaN })).toEqual(bad)
  expect(asked).toEqual([])
  expect((await osmMap({ ...box, maxLon: 0.5, maxLat: 0.5 })).ok).toBe(true)
})

test('a crowded box comes in quarters, its shared elements once and newest', async () => {
  const { osmMap, asked } = await osmApi(([minLon = 0, , maxLon = 0], count) =>
    maxLon - minLon > 0.3
      ? { status: 400, body: 'You requested Too Many Nodes (limit is 50000).' }
      : { body: { elements: [{ type: 'way', id: 7, version: count === 3 ? 9 : 1 }] } },
  )
  expect(await osmMap(box)).toMatchObject({ elements: [{ type: 'way', id: 7, version: 9 }] })
  expect(asked.slice(1)).toEqual([
    '0.00000,0.00000,0.20000,0.20000',
    '0.20000,0.00000,0.40000,0.20000',
    '0.00000,0.20000,0.20000,0.40000',
    '0.20000,0.20000,0.40000,0.40000',
  ])
})

test('a box too crowded at the deepest cut is given up; a failed quarter ends the rest', async () => {
  const crowded = await osmApi(() => ({ status: 400, body: 'too many nodes' }))
  expect(await crowded.osmMap(box)).toMatchObject({ error: 'too_many_nodes', status: 400 })
  expect(crowded.asked).toHaveLength(4)
  const limited = await osmApi((_box, count) =>
    count < 3
      ? count === 1
        ? { status: 400, body: 'too many nodes' }
        : {}
      : { status: 429, headers: { 'Retry-After': '30' } },
  )
  expect(await limited.osmMap(box)).toEqual({
    ok: false,
    error: 'rate_limited',
    status: 429,
    retryAfter: 30,
  })
  expect(limited.asked).toHaveLength(3)
})

test('answers are kept by box, and two requests run at once', async () => {
  const { osmMap, asked, most } = await osmApi(() => ({}))
  const first = await osmMap(box)
  expect(await osmMap({ ...box, minLon: 0.000001 })).toEqual(first)
  expect(asked).toHaveLength(1)
  await osmMap(box, { fresh: true })
  expect(asked).toHaveLength(2)
  await Promise.all([1, 2, 3, 4, 5].map(n => osmMap({ ...box, minLat: n / 100 })))
  expect(most()).toBe(2)
})
