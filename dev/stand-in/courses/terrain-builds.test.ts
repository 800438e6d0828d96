import { createHash } from 'node:crypto'
import { promisify } from 'node:util'
import { deflate } from 'node:zlib'
import { expect, test } from 'vitest'
import { terrainSamples } from '../../../course/sources/terrain/terrain-grid'
import { encodeTerrainTile } from '../../../course/sources/terrain/terrain-tile'
import type { ImageryManifest } from '../../../server/types/course-imagery'
import type { TileKey, TilePlan } from '../../../server/types/terrain-builds'
import type { PackedTile } from '../../../server/types/terrain-canvas'
import { playerAtStandIn } from '../player.fixture'
import { sha256 } from '../world/course/ground-files'

const { call, headers, server } = await playerAtStandIn()

const courseId = '00000000-0000-4000-8000-000100000001'
const compress = promisify<Uint8Array, Buffer>(deflate)

async function batchOf([level, y, x]: TileKey) {
  const heights = new Float32Array(terrainSamples ** 2).fill(y % 100)
  const { bytes } = await encodeTerrainTile({ key: { level, y, x }, heights }, compress)
  const length = Buffer.alloc(4)
  length.writeUInt32LE(bytes.length)
  return Buffer.concat([length, bytes])
}

test('tiles may arrive twice and in any order, and a finished build says so again', async () => {
  const { input } = await call(`/api/directory/${courseId}/editor`)
  const [centerLon, centerLat] = input.center
  const plan = { centerLat, centerLon, innerMeters: 150, outerMeters: 300 }
  const begin = { datasetKey: 'survey', files: [], processorVersion: 2, plan }
  const beginBuild = () => call(`/api/directory/${courseId}/terrain-builds`, begin)
  // Its launcher was closed, and never says how it ended.
  await beginBuild()
  const { buildId } = await beginBuild()
  const build = `/api/terrain/builds/${buildId}`
  const { inner, outer }: TilePlan = await call(`${build}/tile-plan`)

  const send = async (key: TileKey) =>
    call(`${build}/tiles`, undefined, {
      method: 'POST',
      headers: { ...headers, 'Content-Type': 'application/octet-stream' },
      body: await batchOf(key),
    })
  for (const key of [...outer, ...inner.toReversed()]) await send(key)
  // All that it held, also what is known already.
  expect(await send(inner[0]!)).toEqual({ stored: 1 })

  const end = { files: {}, outputCrs: 'utm', sizeBytes: 0, wait: false }
  for (const _ of ['first', 'again']) await call(`${build}/tiles/finish`, end)
  const finished = await call(`${build}/tiles/finish`)
  expect(finished).toMatchObject({ pending: false, manifests: expect.any(Array) })
  expect(await call(`${build}/tiles/finish`)).toEqual(finished)
})

test('a tile is a stretch of its pack, told by its hash', async () => {
  const { canvas } = await call(`/api/directory/${courseId}/editor`)
  const { pack, offset, length, hash }: PackedTile = canvas.terrainTiles.tiles[1]
  const range = `bytes=${offset}-${offset + length - 1}`
  const answer = await fetch(pack, { headers: { Range: range } })
  const bytes = new Uint8Array(await answer.arrayBuffer())
  expect([answer.status, bytes.length]).toEqual([206, length])
  expect(createHash('sha256').update(bytes).digest('hex')).toBe(hash)
})

test('a course for labels has the pictures of its ground from the start', async () => {
  const labelCourseId = '00000000-0000-4000-8000-950100000001'
  const { manifests, packUrlTemplate } = await call(`/api/terrain/courses/${labelCourseId}/imagery`)
  const manifest: ImageryManifest = await (await fetch(manifests[0].url)).json()
  const [pack] = manifest.packs
  const answer = await fetch(server.address + packUrlTemplate.replace('{pack}', pack))
  expect(sha256(new Uint8Array(await answer.arrayBuffer()))).toBe(pack)
})
