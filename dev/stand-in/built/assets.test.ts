import { afterAll, expect, test } from 'vitest'
import type { AssetExtras } from '../../../server/asset-extras'
import { startStandIn } from '../start'

const server = await startStandIn({ port: 0 })
afterAll(() => server.close())

async function ask(method: string, path: string, body?: object) {
  const answer = await fetch(server.address + path, {
    method,
    headers: { Authorization: 'Bearer stand-in-player-2' },
    ...(body && { body: JSON.stringify(body) }),
  })
  return answer.status === 204 ? undefined : answer.json()
}

/** A box of so many triangles, as small as a model can be said. */
function boxModel(triangles: number): Uint8Array<ArrayBuffer> {
  const teskgolf: AssetExtras = {
    surfaceType: 'rock',
    size: { x: 1, y: 2, z: 3 },
    lods: [{ mesh: 0, triangles }],
    materials: [],
    hulls: [],
  }
  const document = { asset: { version: '2.0' }, extras: { teskgolf } }
  const json = Buffer.from(JSON.stringify(document))
  const header = Buffer.alloc(20)
  header.write('glTF')
  header.writeUInt32LE(2, 4)
  header.writeUInt32LE(20 + json.length, 8)
  header.writeUInt32LE(json.length, 12)
  header.write('JSON', 16)
  return new Uint8Array([...header, ...json])
}

async function upload(model: Uint8Array<ArrayBuffer>, more = {}) {
  const thumbnail = new Uint8Array(4)
  const sizes = { glbBytes: model.length, thumbnailBytes: thumbnail.length, ...more }
  const { upload } = await ask('POST', '/api/assets/uploads', sizes)
  for (const [slot, body] of [
    [upload.glb, model],
    [upload.thumbnail, thumbnail],
  ]) {
    const sent = await fetch(slot.uploadUrl, { method: 'PUT', headers: slot.requiredHeaders, body })
    expect(sent.ok).toBe(true)
  }
  return ask('POST', '/api/assets', {
    name: 'Bench',
    glbObjectKey: upload.glb.objectKey,
    thumbnailObjectKey: upload.thumbnail.objectKey,
    sourceFormat: 'glb',
    sourceId: 'bench-1',
    ...more,
  })
}

test('a model sent again becomes a version; one of a conversion is counted apart', async () => {
  const first = await upload(boxModel(12))
  expect(first).toMatchObject({
    outcome: 'created',
    asset: { version: 1, size: { x: 1, y: 2, z: 3 }, lodTriangles: [12], surfaceType: 'rock' },
  })
  expect((await upload(boxModel(12))).outcome).toBe('unchanged')
  const second = await upload(boxModel(20))
  expect(second).toMatchObject({ outcome: 'version', asset: { id: first.asset.id, version: 2 } })

  const brought = await upload(boxModel(30), { conversionOf: 'c1' })
  const { items, usage } = await ask('GET', '/api/assets')
  expect(items.map(({ id }: { id: string }) => id)).toEqual([brought.asset.id, first.asset.id])
  expect(usage.count).toBe(1)

  const nowhere = '/api/directory/nowhere/ue5-convert-assets/placements'
  expect(await ask('POST', nowhere, { placements: [] })).toMatchObject({
    error: { code: 'not_found' },
  })

  await ask('DELETE', `/api/assets/${first.asset.id}`)
  const { items: resolved } = await ask('GET', `/api/assets/resolve?ids=${first.asset.id}`)
  expect(resolved).toMatchObject([{ name: 'Bench', deleted: true }])
})
