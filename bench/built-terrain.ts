import { promisify } from 'node:util'
import { deflate } from 'node:zlib'
import { terrainSamples } from '../course/sources/terrain/terrain-grid'
import { encodeTerrainTile } from '../course/sources/terrain/terrain-tile'
import type { TileKey, TilePlan } from '../server/types/terrain-builds'

const compress = promisify<Uint8Array, Buffer>(deflate)

/** Some hills, the same ones on every tile: cutting real ones would take minutes. */
const heights = Float32Array.from({ length: terrainSamples ** 2 }, (_, index) => {
  const [row, column] = [Math.floor(index / terrainSamples), index % terrainSamples]
  return 50 + 3 * Math.sin(row / 40) * Math.cos(column / 25) + 0.02 * ((index * 7919) % 5)
})

/** Builds the terrain of a course as a launcher would, at the stand-in server. */
export async function buildTerrain(address: string, courseId: string) {
  const call = async (path: string, body?: object) => {
    const isFile = body instanceof Uint8Array
    const response = await fetch(address + path, {
      method: body ? 'POST' : 'GET',
      headers: {
        Authorization: 'Bearer stand-in-player-1',
        'Content-Type': isFile ? 'application/octet-stream' : 'application/json',
      },
      ...(body && { body: isFile ? (body as Uint8Array<ArrayBuffer>) : JSON.stringify(body) }),
    })
    if (!response.ok) throw new Error(`${path}: ${response.status} ${await response.text()}`)
    return response.json()
  }
  const begin = { datasetKey: 'bench', files: [], processorVersion: 2 }
  const { buildId } = await call(`/api/directory/${courseId}/terrain-builds`, begin)
  const build = `/api/terrain/builds/${buildId}`
  const { inner, outer, global }: TilePlan = await call(`${build}/tile-plan`)
  const keys = [...inner, ...outer, ...(global?.tiles ?? [])]
  await call(`${build}/tiles`, Buffer.concat((await Promise.all(keys.map(packedTile))).flat()))
  await call(`${build}/tiles/finish`, { files: {}, outputCrs: 'utm', sizeBytes: 0, wait: false })
  await call(`${build}/tiles/finish`)
}

async function packedTile([level, y, x]: TileKey) {
  const { bytes } = await encodeTerrainTile({ key: { level, y, x }, heights }, compress)
  const length = Buffer.alloc(4)
  length.writeUInt32LE(bytes.length)
  return [length, bytes]
}
