import { mkdir, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { readAssetExtras, readGlb } from '../server/asset-extras'
import type { CustomAsset } from '../server/types/assets'
import { boxes, glbFile, objFile } from '../ui/assets/convert/model-files.fixture'
import { newHome, signIn, startLauncher } from './launcher'

const chair = (size: number) => boxes([{ at: [0, 0, 0], size: [size, size, size] }])

const pictureOf = (page: Page, width: number, height: number) =>
  page.evaluate(
    async ([width, height]) => {
      const canvas = new OffscreenCanvas(width!, height!)
      const context = canvas.getContext('2d')!
      context.fillStyle = '#b5563c'
      context.fillRect(0, 0, width!, height! / 2)
      const blob = await canvas.convertToBlob()
      return [...new Uint8Array(await blob.arrayBuffer())]
    },
    [width, height],
  )

test('a model is converted, uploaded, and comes from Blender by itself', async () => {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const home = await newHome()
  const { page } = await startLauncher({ home, environment: { TESKGOLF_API_URL: server.address } })
  await signIn(page)
  await page.getByRole('link', { name: 'My Assets' }).click()

  const picture = Uint8Array.from(await pictureOf(page, 3000, 1000))
  const model = await glbFile('Deck chair.glb', chair(2), document => {
    const texture = document.createTexture('Cloth').setImage(picture).setMimeType('image/png')
    const [material] = document.getRoot().listMaterials()
    material!.setBaseColorTexture(texture)
  })
  const files = (...picked: { name: string; bytes: Uint8Array }[]) =>
    picked.map(({ name, bytes }) => ({
      name,
      mimeType: 'application/octet-stream',
      buffer: Buffer.from(bytes),
    }))
  await page.getByLabel('Model files').setInputFiles(files(model))
  await page.getByRole('button', { name: 'Convert' }).click()
  await page.getByRole('button', { name: 'Upload to My Assets' }).click()
  await page.getByText('Deck chair is in your library.').waitFor()
  // What a stranger's model makes the converter do gets no logins to see.
  const origins = await Promise.all(page.workers().map(one => one.evaluate(() => self.origin)))
  expect(new Set(origins)).toEqual(new Set(['null']))

  const assets = async () => {
    const answer = await fetch(`${server.address}/api/assets`, {
      headers: { Authorization: 'Bearer stand-in-player-1' },
    })
    return ((await answer.json()) as { items: (CustomAsset & { url: string })[] }).items
  }
  const find = async (name: string) => (await assets()).find(asset => asset.name === name)
  const uploaded = (await find('Deck chair'))!
  expect(uploaded).toMatchObject({ size: { x: 2, y: 2, z: 2 }, lodTriangles: [12] })
  const content = new Uint8Array(await (await fetch(uploaded.url)).arrayBuffer())
  expect(readAssetExtras(content)?.hulls).toHaveLength(1)
  const { json, binary } = readGlb(content)! as {
    json: {
      images: { mimeType: string; bufferView: number }[]
      bufferViews: { byteOffset?: number }[]
    }
    binary: Uint8Array
  }
  expect(json.images.map(({ mimeType }) => mimeType)).toEqual(['image/ktx2'])
  const texture = binary.subarray(json.bufferViews[json.images[0]!.bufferView]!.byteOffset ?? 0)
  const head = new DataView(texture.buffer, texture.byteOffset)
  expect([head.getUint32(20, true), head.getUint32(24, true)]).toEqual([2048, 512])

  // A refusal leaves the worker ready for the next model.
  await page.getByLabel('Model files').setInputFiles(files(objFile('tower.obj', chair(300))))
  await page.getByRole('button', { name: 'Convert' }).click()
  await page.getByText('It is 300 m').first().waitFor()
  await page.getByRole('button', { name: 'Cancel' }).click()

  const inbox = join(home, '.local/share/TeskGolf/AssetInbox')
  await mkdir(inbox, { recursive: true })
  const sent = await glbFile('Bench.glb', chair(1))
  await writeFile(join(inbox, '.part'), sent.bytes)
  server.delayWrites(/^\/api\/assets/, 1000)
  await rename(join(inbox, '.part'), join(inbox, 'Bench.glb'))
  await page.getByText('Uploading from Blender: Uploading').waitFor()
  // The next page goes on with it.
  await page.reload()
  await page.getByText('Bench: Uploaded as version 1').waitFor()
  expect(await find('Bench')).toMatchObject({ size: { x: 1, y: 1, z: 1 } })
  await page.getByRole('heading', { name: 'Bench', exact: true }).waitFor()
})
