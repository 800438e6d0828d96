/** The ground of a course as its terrain build stored it: one raw heightmap, or tiles in a pack. */
import { createHash } from 'node:crypto'
import { promisify } from 'node:util'
import { deflate } from 'node:zlib'
import { fitCanvas } from '../../../../course/geometry/canvas-fit'
import {
  makeCanvasProjector,
  makeCanvasUnprojector,
} from '../../../../course/geometry/canvas-projection'
import { metresPerDegree, metresPerLonDegree } from '../../../../course/geometry/degree-length'
import type { Frame } from '../../../../course/geometry/frame'
import { encodeHeightmap16 } from '../../../../course/sources/terrain/heightmap16'
import {
  type TerrainTileKey,
  terrainRowAt,
  terrainRowsPerDegree,
  terrainSamples,
  terrainTileBounds,
  terrainTileKeyAt,
} from '../../../../course/sources/terrain/terrain-grid'
import { encodeTerrainTile } from '../../../../course/sources/terrain/terrain-tile'
import type { PackedTile } from '../../../../server/types/terrain-canvas'
import { groundHeights } from '../../../course-rows/ground-heights'

const heightAt = groundHeights()
const compress = promisify<Uint8Array, object, Buffer>(deflate)

/** Making them takes a moment; the ground under a frame stays the same. */
const made = new Map<string, unknown>()
function once<Value>(what: string, { center, canvasSize }: Frame, make: () => Value): Value {
  const key = `${what} ${center} ${canvasSize}`
  if (!made.has(key)) made.set(key, make())
  return made.get(key) as Value
}

export const rawHeightmapOf = (frame: Frame) =>
  once('raw', frame, () => {
    const unproject = makeCanvasUnprojector(frame, frame.canvasSize)
    const side = frame.canvasSize > 1500 ? 1025 : 513
    return encodeHeightmap16({ height: heightAt }, unproject, frame.canvasSize, side)
  })

export const canvasFitOf = (frame: Frame) =>
  once('fit', frame, () => {
    const { center, canvasSize } = frame
    const [lon, lat] = center
    const span = { lon: canvasSize / metresPerLonDegree(lat), lat: canvasSize / metresPerDegree }
    return fitCanvas(makeCanvasProjector(frame, canvasSize), { lon, lat }, span)
  })

/** Samples some 3 m apart. */
const tileLevel = 3

type TerrainPack = {
  name: string
  bytes: Uint8Array
  tiles: Omit<PackedTile, 'pack'>[]
  minMeters: number
  maxMeters: number
}

export const terrainPackOf = (frame: Frame): Promise<TerrainPack> =>
  once('pack', frame, async () => {
    const written = await Promise.all(tilesUnder(frame).map(encodeTile))
    let offset = 0
    const tiles = written.map(({ bytes }) => {
      const tile = { offset, length: bytes.length, hash: sha256(bytes) }
      offset += bytes.length
      return tile
    })
    const bytes = Buffer.concat(written.map(tile => tile.bytes))
    return {
      name: sha256(bytes),
      bytes,
      tiles,
      minMeters: Math.min(...written.map(({ lowestCm }) => lowestCm!)) / 100,
      maxMeters: Math.max(...written.map(({ highestCm }) => highestCm!)) / 100,
    }
  })

/** Rows hold unlike numbers of tiles, so each finds its own ends. */
function tilesUnder(frame: Frame): TerrainTileKey[] {
  const unproject = makeCanvasUnprojector(frame, frame.canvasSize)
  const [west, north] = unproject(0, 0)
  const [east, south] = unproject(frame.canvasSize, frame.canvasSize)
  const keys: TerrainTileKey[] = []
  for (let y = terrainRowAt(tileLevel, south); y <= terrainRowAt(tileLevel, north); y++) {
    const latitude = (y + 0.5) / terrainRowsPerDegree(tileLevel)
    const last = terrainTileKeyAt(tileLevel, east, latitude).x
    for (let { x } = terrainTileKeyAt(tileLevel, west, latitude); x <= last; x++) {
      keys.push({ level: tileLevel, y, x })
    }
  }
  return keys
}

function encodeTile(key: TerrainTileKey) {
  const { minLon, maxLon, minLat, maxLat } = terrainTileBounds(key)
  const heights = new Float32Array(terrainSamples ** 2)
  const last = terrainSamples - 1
  // The first row is the northern edge.
  for (let index = 0; index < heights.length; index++) {
    const [row, column] = [Math.floor(index / terrainSamples), index % terrainSamples]
    const lon = minLon + ((maxLon - minLon) * column) / last
    heights[index] = heightAt(lon, maxLat - ((maxLat - minLat) * row) / last)
  }
  return encodeTerrainTile({ key, heights }, payload => compress(payload, { level: 4 }))
}

export const sha256 = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex')
