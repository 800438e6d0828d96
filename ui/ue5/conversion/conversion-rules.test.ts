/*
 * Checks which instances share a mesh variant, what is baked into it, how an allowance is spent,
 * when a stored record counts, and how a run behaves when uploads fail, the login expires or it is
 * stopped. The planning tests call functions directly. The run tests put the real bringAssets over
 * ports that fakeServer keeps in memory, then judge it by its result, the uploaded names and the
 * batch sizes.
 */
import { expect, test, vi } from 'vitest'
import { AssetConvertError } from '../../assets/convert/asset-convert-error'
import type { ConvertResult } from '../../assets/convert/convert-types'
import { ApiError } from '../../frame/api/request'
import { expiredLogin, forgetRefusedLogin, loginExpiredText } from '../../frame/password-needed'
import { getSession, saveSession } from '../../frame/session'
import type { AssetManifest, PlacedInstance } from './asset-manifest'
import { type BringJob, type BringPorts, bringAssets } from './bring-assets'
import { newBringRecord, parseBringRecord } from './bring-record'
import { formatElapsed } from './bring-words'
import { bakeMatrix, meshVariantKey, planMeshVariants } from './mesh-variants'

/**
 * Shared by the whole file, so no two instances have the same id, even across tests.
 */
let lastId = 0
const instance = (mesh: string, more: Partial<PlacedInstance> = {}): PlacedInstance => ({
  id: `i${++lastId}`,
  mesh,
  actor: `Actor of ${mesh}`,
  canvas: [1, 2],
  yawDeg: 90,
  scale: 1,
  ...more,
})
const several = (count: number, mesh: string, more?: Partial<PlacedInstance>) =>
  Array.from({ length: count }, () => instance(mesh, more))

/**
 * Lists the same three meshes whether or not an instance uses them.
 */
const manifest = (...instances: PlacedInstance[]): AssetManifest => ({
  meshes: ['m1', 'm2', 'm3'].map(id => ({ id, name: `Mesh ${id}`, file: `${id}.glb` })),
  instances,
  listed: [],
})

/**
 * Nine numbers of a 3 × 3 matrix: upright is the identity, tilted a quarter turn about the first
 * axis.
 */
const upright = [1, 0, 0, 0, 1, 0, 0, 0, 1]
const tilted = [1, 0, 0, 0, 0, -1, 0, 1, 0]

// The lift in a key is divided by the scale, so 0.6 at scale 2 gives 0.30, and it is coarser than
// its two decimals suggest: 0.123 becomes 0.10. A residual that is the identity still makes a key
// of its own, apart from having none.
test.each([
  { more: { liftM: 0.123 }, key: 'm12||0.10' },
  {
    more: { liftM: 0.123, residual: upright },
    key: 'm12|1.00,0.00,0.00,0.00,1.00,0.00,0.00,0.00,1.00|0.10',
  },
  { more: { liftM: 0.6, scale: 2 }, key: 'm12||0.30' },
  { more: {}, key: 'm12||' },
])('instances with $more share $key', ({ more, key }) => {
  expect(meshVariantKey(instance('m12', more))).toBe(key)
})

test('a lift is baked in before scaling, and a tilt with the axes exchanged', () => {
  // With no tilt and no lift there is nothing to bake, which is told by null rather than by an
  // identity matrix.
  expect(bakeMatrix(null, 0, 1)).toBeNull()
  // The lift is baked in as 0.3 / 2 = 0.15, so that scaling the mesh by 2 brings it back to 0.3.
  expect(bakeMatrix(null, 0.3, 2)).toEqual([1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0.15, 0, 1])
  expect(bakeMatrix(tilted, 0, 1)).toEqual([1, 0, 0, 0, 0, 0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1])
})

test('the most used meshes get the room, and a small one still fits after a large one', () => {
  const placed = manifest(...several(8, 'm1'), ...several(5, 'm2'), ...several(2, 'm3'))
  // m1 takes 8 of the 10 placements. The 5 of m2 don't fit into the 2 that are left, so it is
  // passed over whole, and the 2 of m3 then fill the room exactly.
  const { variants, over } = planMeshVariants(placed, { assets: 2, placements: 10 })
  expect(variants.map(({ mesh }) => mesh.id)).toEqual(['m1', 'm3'])
  // The five instances left out have the same actor, so they make one entry, not five.
  expect(over).toEqual([
    {
      actor: 'Actor of m2',
      class: '',
      kind: 'overAllowance',
      why: "its mesh Mesh m2 is past the conversion's allowance of placements",
    },
  ])
})

test('a record is used only for the course and canvas that it was made for', () => {
  const record = {
    ...newBringRecord('c', 2000),
    uploaded: { k: { assetId: 'a', contentHash: 'h' } },
  }
  const text = JSON.stringify(record)
  expect(parseBringRecord(text, 'c', 2000)).toEqual(record)
  // Each row spoils one thing: the canvas size, the course, the JSON, then the text as a whole. A
  // bad record has to end in an empty one, not in an exception.
  for (const [other, course, canvasSize] of [
    [text, 'c', 3000],
    [text, 'd', 2000],
    ['{', 'c', 2000],
    [null, 'c', 2000],
  ] as const) {
    expect(parseBringRecord(other, course, canvasSize).uploaded).toEqual({})
  }
})

/**
 * live holds the ids that the library still has. place reports the full batch as filed, so the
 * placed count of a run is the sum of its batches.
 */
function fakeServer(live: string[] = []) {
  const uploads: string[] = []
  const batches: number[] = []
  const ports: BringPorts = {
    readMesh: async () => new Uint8Array(),
    convert: async () => ({}) as ConvertResult,
    async upload(name) {
      uploads.push(name)
      return { id: `asset of ${name}`, contentHash: 'h' } as Awaited<
        ReturnType<BringPorts['upload']>
      >
    },
    async place(batch) {
      batches.push(batch.length)
      return { filed: batch.length, skipped: 0, drafted: false }
    },
    liveAssetIds: async () => new Set(live),
    saveRecord: async () => {},
  }
  // Starts from an empty record unless more brings one, as more is spread last.
  const run = (placed: AssetManifest, more: Partial<BringJob> = {}) =>
    bringAssets(
      {
        manifest: placed,
        record: newBringRecord('c', 2000),
        signal: new AbortController().signal,
        onPhase: () => {},
        room: { assets: 10, placements: 5000 },
        ...more,
      },
      ports,
    )
  // run passes on this same ports object, so a test can swap a port after the server is made and
  // before it runs.
  return { ports, uploads, batches, run }
}

test('each variant is uploaded once, and placements go in batches', async () => {
  const server = fakeServer()
  const placed = manifest(...several(1199, 'm1'), instance('m1', { residual: tilted }))
  expect(await server.run(placed)).toMatchObject({ assets: 2, placed: 1200, listed: [] })
  // Both variants come from the mesh m1; the tilted one is told apart by its name.
  expect(server.uploads).toEqual(['Mesh m1', 'Mesh m1 (as placed)'])
  // 1199 + 1 instances make 1200 = 500 + 500 + 200. The last batch mixes both variants, so batches
  // aren't cut per mesh.
  expect(server.batches).toEqual([500, 500, 200])
})

test('a later run uploads only what is missing from the library', async () => {
  const server = fakeServer(['kept'])
  const uploaded = {
    'm1||': { assetId: 'kept', contentHash: 'h' },
    'm2||': { assetId: 'deleted', contentHash: 'h' },
  }
  const record = { ...newBringRecord('c', 2000), uploaded }
  const result = await server.run(manifest(instance('m1'), instance('m2')), { record })
  // The recorded asset of m2 is no longer in the library, so it is uploaded again. The reused
  // asset of m1 counts among the 2 as well.
  expect(result).toMatchObject({ assets: 2, placed: 2 })
  expect(server.uploads).toEqual(['Mesh m2'])
})

test('a mesh that fails is listed, and a full allowance ends the uploads, not the run', async () => {
  const server = fakeServer()
  const { upload } = server.ports
  // The first mesh fails by itself and the second reports a full allowance by its error code. This
  // fake would accept m3, yet m3 is expected among the refused: once the allowance is full, later
  // meshes aren't brought.
  server.ports.upload = async (name, converted) => {
    if (name === 'Mesh m1') throw new AssetConvertError(['Too long.'])
    if (name === 'Mesh m2') {
      throw Object.assign(new Error('Full'), { code: 'conversion_allowance_full' })
    }
    return upload(name, converted)
  }
  const result = await server.run(
    manifest(...several(3, 'm1'), ...several(2, 'm2'), instance('m3')),
  )
  expect(result.listed.map(({ kind, why }) => [kind, why])).toEqual([
    ['convertFailed', "its mesh Mesh m1 couldn't be brought: Too long."],
    ['overAllowance', "its mesh Mesh m2 is past the conversion's allowance of assets"],
    ['overAllowance', "its mesh Mesh m3 is past the conversion's allowance of assets"],
  ])
})

test('a login that expires on the way costs no mesh, and is asked for once', async () => {
  const signIn = (accessToken: string) =>
    saveSession({
      user: { id: 'p', email: '', displayName: '', role: 'player' },
      tokens: { accessToken },
    })
  // Waits because the refused upload happens some asynchronous steps after the run starts.
  const asked = () => vi.waitFor(() => expect(expiredLogin.get()).toBe('asking'))
  const server = fakeServer()
  const { upload } = server.ports
  server.ports.upload = async (name, converted) => {
    // The token is read at each upload, so the same port refuses the old login and accepts the new
    // one within a single run.
    if (getSession()?.tokens.accessToken === 'new') return upload(name, converted)
    forgetRefusedLogin('old')
    throw new ApiError(loginExpiredText, 401)
  }
  const placed = manifest(instance('m1'), instance('m2'))
  signIn('old')
  // Not awaited here: the run stays pending until the question about the login is answered below.
  const putOff = server.run(placed)
  await asked()
  expiredLogin.set('put off')
  await expect(putOff).rejects.toThrow(loginExpiredText)
  // Still 'put off' and not 'asking', so the failed run didn't raise the question a second time.
  expect(expiredLogin.get()).toBe('put off')

  // A new run asks again although the last question was put off.
  const brought = server.run(placed)
  await asked()
  // The new session is saved before the question is closed, so an upload tried after that finds
  // the new token. Nothing is listed in the end, which shows that the refused mesh was tried
  // again.
  signIn('new')
  expiredLogin.set(null)
  expect(await brought).toMatchObject({ assets: 2, placed: 2, listed: [] })
})

test('a stopped run places nothing more', async () => {
  const server = fakeServer()
  const stop = new AbortController()
  const { convert } = server.ports
  server.ports.convert = (...given) => {
    // Aborts during the conversion but still lets it succeed, so the run has to notice the stop
    // between converting and uploading.
    stop.abort()
    return convert(...given)
  }
  const result = await server.run(manifest(instance('m1')), { signal: stop.signal })
  expect(result).toMatchObject({ cancelled: true, placed: 0 })
  expect(server.uploads).toEqual([])
})

// The rows cover a negative time, a dropped part of a second, and minutes that are padded because
// hours stand before them.
test.each([
  [-500, '0:00'],
  [59_999, '0:59'],
  [3_725_000, '1:02:05'],
])('%i milliseconds read %s', (milliseconds, text) => {
  expect(formatElapsed(milliseconds)).toBe(text)
})
