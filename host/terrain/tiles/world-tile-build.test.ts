import { chmod, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { describe, expect, onTestFinished, test } from 'vitest'
import { serverUnreachable } from '../../../bridge/server-unreachable'
import type { TerrainProgress } from '../../../bridge/types/terrain'
import { listenOnLoopback } from '../../../dev/listen-on-loopback'
import type { TileKey, TilePlan } from '../../../server/types/terrain-builds'
import { groupTileKeys } from './cut-tiles'
import { packTileBatches } from './tile-batches'
import { rasterPayload, runWorldTileBuild, type WorldTileTools } from './world-tile-build'

const row = (length: number) => Array.from({ length }, (_, x): TileKey => [0, 5, length - x])

test.each([
  { tiles: 100, parallel: 7, groups: [20, 20, 20, 20, 20] },
  { tiles: 100, parallel: 1, groups: [100] },
  { tiles: 5, parallel: 7, groups: [5] },
])('$tiles tiles are shared out among $parallel cutters', ({ tiles, parallel, groups }) => {
  const cut = groupTileKeys(row(tiles), parallel)
  expect(cut.map(group => group.length)).toEqual(groups)
  expect(cut.flat()).toEqual(row(tiles).reverse())
})

test('a batch holds tiles up to 8 MiB with their lengths; a larger tile travels alone', () => {
  const sizes = (tiles: number[]) =>
    packTileBatches(tiles.map(size => ({ size }))).map(batch => batch.length)
  expect(sizes(Array(41).fill(204_800))).toEqual([40, 1])
  expect(sizes([5, 9_000_000, 5])).toEqual([1, 1, 1])
  expect(sizes([8 * 1024 * 1024 - 8, 1])).toEqual([1, 1])
  expect(sizes([])).toEqual([])
})

test('a square near the pole stays finite', () => {
  const request = { directoryId: 'a', datasetKey: 'b', center: { lon: 0, lat: 89.9 }, items: [] }
  const { coordinates, outerDistance } = rasterPayload(request, { ...nothing, innerMeters: 800 })
  expect(coordinates?.inner[1]?.[0]).toBeCloseTo(400 / (111_320 * 0.05))
  expect([coordinates?.outer, outerDistance]).toEqual([[], undefined])
})

const nothing: TilePlan = { inner: [], outer: [], reused: 3 }

/** The connection breaks in place of an answer. */
const lost = Symbol('lost')
const loginExpired = Symbol('login expired')

/** Runs a build against a server that has so many answers for each call. */
async function build(
  given: Record<string, unknown[]>,
  { python = '', ...tools }: Partial<WorldTileTools> & { python?: string } = {},
) {
  const answers: typeof given = { 'POST complete': [{}], ...given }
  const calls: string[] = []
  const bodies: unknown[] = []
  const server = createServer(async (request, response) => {
    let body = ''
    for await (const piece of request) body += piece
    const name = `${request.method} ${request.url?.split('/').at(-1)}`
    calls.push(name)
    bodies.push(body && name !== 'POST tiles' && JSON.parse(body))
    const answer = answers[name]?.shift()
    if (answer === lost) {
      request.socket.destroy()
      return
    }
    response.statusCode = answer === undefined ? 500 : answer === loginExpired ? 401 : 200
    response.end(answer === undefined ? 'out of order' : JSON.stringify(answer))
  })
  onTestFinished(() => void server.close())
  const isKept = given['POST tiles']?.[0] === loginExpired
  const scratch = await mkdtemp(join(tmpdir(), 'tile-build-'))
  onTestFinished(() => rm(scratch, { recursive: true }))
  const progress: Omit<TerrainProgress, 'phase'>[] = []
  const result = await runWorldTileBuild(
    { apiBaseUrl: `${await listenOnLoopback(server)}/`, accessToken: 'token' },
    { directoryId: 'links', datasetKey: 'survey', center: { lon: 9, lat: 49 }, items: [] },
    {
      cutter: { python, script: 'tile_dem.py', environment: { TMPDIR: scratch } },
      runTerrain: () => Promise.reject(new Error('not needed')),
      onProgress: record => progress.push(record),
      signal: new AbortController().signal,
      sleep: async () => {},
      ...tools,
    },
  ).catch((error: Error) => error.message)
  expect(await readdir(scratch)).toHaveLength(isKept ? 1 : 0)
  return { result, calls, progress, lastBody: bodies.at(-1) }
}

const begun = () => ({ 'POST terrain-builds': [{ buildId: 'b1' }] })
const planned = (plan = nothing) => ({ ...begun(), 'GET tile-plan': [plan] })

test('with every tile there already, the server only lists them anew', async () => {
  const { result, calls, progress } = await build({
    ...planned(),
    'POST finish': [{ pending: true }],
    'GET finish': [{ pending: true }, { manifests: ['m'] }],
  })
  expect(result).toMatchObject({ buildId: 'b1', cut: 0, manifests: ['m'] })
  expect(calls.slice(2)).toEqual(['POST finish', 'GET finish', 'GET finish'])
  expect(progress.map(({ stepDetail }) => stepDetail)).toContain('0 to cut, 3 reused')
  expect(progress.at(-1)?.overallPercent).toBe(100)
})

test('a short loss of the connection does not give up tiles that are cut', async () => {
  const answers = (count: number) => ({
    ...planned(),
    'POST finish': [lost, { pending: true }],
    'GET finish': [...Array(count).fill(lost), { manifests: ['m'] }],
  })
  expect((await build(answers(2))).result).toMatchObject({ manifests: ['m'] })
  let seconds = 0
  const dead = await build(answers(20), { now: () => seconds++ * 20_000 })
  expect(dead.calls.at(-1)).toBe('POST complete')

  const player = new AbortController()
  const cancelled = await build(answers(20), {
    signal: player.signal,
    sleep: async () => player.abort(),
  })
  expect(cancelled.calls.slice(2)).toEqual([
    'POST finish',
    'POST finish',
    'GET finish',
    'POST complete',
  ])
})

test('a build that fails after it was begun is given up with its reason', async () => {
  const noPlan = await build(begun())
  expect(noPlan.result).toBe('tile plan failed (500): out of order')
  expect(noPlan.calls.at(-1)).toBe('POST complete')
  expect(noPlan.lastBody).toEqual({ error: noPlan.result })
  expect((await build({})).calls).toEqual(['POST terrain-builds'])

  const unheard = await build({ ...begun(), 'POST complete': [lost, {}] })
  expect(unheard.calls.slice(2)).toEqual(['POST complete', 'POST complete'])

  const failed = await build({ ...planned(), 'POST finish': [{ state: 'failed', pending: true }] })
  expect(failed.result).toBe('finish tile build failed: the manifests were not made')

  let minutes = 0
  const pending = Array(40).fill({ pending: true })
  const late = await build(
    { ...planned(), 'POST finish': [{ pending: true }], 'GET finish': pending },
    { now: () => minutes++ * 60_000 },
  )
  expect(late.result).toBe("the server did not make the build's manifests in time")
  expect(late.calls.at(-1)).toBe('POST complete')
})

const oneCoarseTile = () => planned({ ...nothing, global: { box: [8, 49, 9, 50], tiles: row(1) } })

/** A shell script in the place of the cutter's Python. */
async function cutterThat(script: string) {
  const folder = await mkdtemp(join(tmpdir(), 'cutter-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const python = join(folder, 'python')
  await writeFile(python, `#!/bin/sh\n${script}\n`)
  await chmod(python, 0o755)
  return { python }
}

describe.skipIf(process.platform === 'win32')('with a cutter', () => {
  test('that fails, its last lines are told, and every folder goes', async () => {
    const failing = await cutterThat('for line in a b c d; do echo $line >&2; done; exit 1')
    const { result } = await build(oneCoarseTile(), failing)
    expect(result).toBe('tile_dem.py exited 1: b | c | d')
  })

  const cutsOneTile = `
    while [ "$1" != --out ]; do shift; done
    mkdir -p "$2"
    head -c 264196 /dev/zero > "$2/tile"
    echo '{"tiles":[{"file":"tile","level":0,"y":5,"x":1}]}' > "$2/tiles.json"`

  test('that a player cancels, it ends at once, and nothing is uploaded', async () => {
    const player = new AbortController()
    const { calls } = await build(oneCoarseTile(), {
      ...(await cutterThat('echo 1/1 tiles; sleep 600')),
      signal: player.signal,
      onProgress: ({ stepDetail }) => stepDetail === '0 of 1' && player.abort(),
    })
    expect(calls.slice(2)).toEqual(['POST complete'])
  })

  test('a tile counts once it is packed, not as soon as it is cut', async () => {
    const { progress } = await build(
      { ...oneCoarseTile(), 'POST tiles': [{ stored: 1 }], 'POST finish': [{}] },
      await cutterThat(`${cutsOneTile}; echo 1/1 tiles`),
    )
    const cutting = progress.filter(({ stepId }) => stepId === 'tile-cut-global')
    expect(cutting.map(({ stepPercent }) => stepPercent)).toEqual([0, 10, 99, 100])
  })

  test('a login that expires before the upload costs none of what it has cut', async () => {
    const refused = await build(
      { ...oneCoarseTile(), 'POST tiles': [loginExpired] },
      await cutterThat(cutsOneTile),
    )
    expect(refused.result).toContain('(401)')
    const sent = await build({ 'POST tiles': [{ stored: 1 }], 'POST finish': [{}] })
    expect(sent.result).toMatchObject({ buildId: 'b1', cut: 1 })
    expect(sent.calls).toEqual(['POST tiles', 'POST finish'])
  })

  test('a short loss of the connection costs none of what it has cut', async () => {
    const offline = "echo 'RuntimeError: CURL error: Could not resolve host' >&2; exit 1"
    const cutting = await cutterThat(`
      [ -e "$0.tried" ] || { touch "$0.tried"; ${offline}; }
      ${cutsOneTile}`)
    const { result } = await build(
      { ...oneCoarseTile(), 'POST tiles': [lost, { stored: 1 }], 'POST finish': [{}] },
      cutting,
    )
    expect(result).toMatchObject({ cut: 1 })

    let seconds = 0
    const dead = { ...(await cutterThat(offline)), now: () => seconds++ * 20_000 }
    expect((await build(oneCoarseTile(), dead)).lastBody).toEqual({ error: serverUnreachable })
  })
})
