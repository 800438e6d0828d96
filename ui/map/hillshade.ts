import { type QueryClient, queryOptions, useQuery } from '@tanstack/react-query'
import type { CanvasHeightmap } from '../../course/sources/terrain/canvas-heightmap'
import { readRawHeightmap } from '../../course/sources/terrain/heightmap16'
import { isUnreachable } from '../frame/failure-text'
import { createValueStore } from '../frame/value-store'
import type { ServedCanvas } from './frame-fit'
import { loadCanvasHeightmap } from './load-heightmap'
import { runInSlices } from './run-in-slices'

const azimuth = (315 * Math.PI) / 180
const altitude = (45 * Math.PI) / 180
/** From the north-west, on a canvas whose y grows south. */
const light = {
  x: Math.cos(altitude) * Math.sin(azimuth),
  y: -Math.cos(altitude) * Math.cos(azimuth),
  z: Math.sin(altitude),
}
const exaggeration = 2.5
const largestSide = 1024

/** What a map says beside its hillshade: that it is being made, or why it can't be. */
export const hillshadeHint = createValueStore<string | null>(null)

/** A canvas's ground as a picture of its slopes in the sun, as an address. */
export async function renderHillshade(record: ServedCanvas): Promise<string> {
  hillshadeHint.set('shading…')
  try {
    const { buffer, ...frame } = await loadCanvasHeightmap(record, undefined, largestSide)
    const heightmap = readRawHeightmap(buffer, frame)
    const side = Math.min(largestSide, heightmap.size)
    const canvas = document.createElement('canvas')
    canvas.width = side
    canvas.height = side
    const context = canvas.getContext('2d')!
    const picture = context.createImageData(side, side)
    await runInSlices(shadeRows(heightmap, side, picture.data))
    context.putImageData(picture, 0, 0)
    hillshadeHint.set(null)
    return canvas.toDataURL('image/png')
  } catch (error) {
    hillshadeHint.set(isUnreachable(error) ? 'no connection' : 'ground unreadable')
    throw error
  }
}

/** Writes the shades as opaque greys, row by row. */
export function* shadeRows(
  { sample, canvasSizeMeters }: Pick<CanvasHeightmap, 'sample' | 'canvasSizeMeters'>,
  side: number,
  pixels: Uint8ClampedArray,
): Generator<void, void> {
  const step = canvasSizeMeters / (side - 1)
  for (let row = 0; row < side; row++) {
    const y = row * step
    for (let column = 0; column < side; column++) {
      const x = column * step
      const slopeX = (-exaggeration * (sample(x + step, y) - sample(x - step, y))) / (2 * step)
      const slopeY = (-exaggeration * (sample(x, y + step) - sample(x, y - step))) / (2 * step)
      const facing = slopeX * light.x + slopeY * light.y + light.z
      const shade = Math.max(0, facing / Math.hypot(slopeX, slopeY, 1))
      const at = 4 * (row * side + column)
      pixels.fill(Math.round(255 * shade), at, at + 3)
      pixels[at + 3] = 255
    }
    yield
  }
}

/**
 * Only what the shades depend on. The rest of a record changes with every version of the course, and
 * its addresses with every answer; a map waits for its hillshade, and would go away each time.
 */
export function hillshadeKeyOf(record: ServedCanvas): string {
  const { buildId, fit, canvasSizeMeters, minMeters, maxMeters } = record
  const { rawHeightmap, heightmapOn, terrainTiles } = record
  return JSON.stringify([
    [buildId, fit, canvasSizeMeters, minMeters, maxMeters],
    unsigned(rawHeightmap),
    heightmapOn && { ...heightmapOn, url: unsigned(heightmapOn.url) },
    terrainTiles?.tiles.map(({ hash }) => hash),
  ])
}

const unsigned = (address: string | null) => address?.split('?')[0]

export const canvasHillshadeQuery = (record: ServedCanvas | null | undefined) =>
  queryOptions({
    queryKey: ['canvas-hillshade', record ? hillshadeKeyOf(record) : null],
    queryFn: () => renderHillshade(record!),
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 600_000,
    meta: { quiet: true },
  })

/** Null while it is made, or where it can't be. */
export const useCanvasHillshade = (record: ServedCanvas | null | undefined, enabled: boolean) =>
  useQuery({ ...canvasHillshadeQuery(record), enabled: enabled && !!record }).data ?? null

const scheme = 'hillshade:'

/** The picture of the map that is open, by the address that stands for it until it is shown. */
let unmade: { address: string; make(): Promise<string | null> } | undefined

/** For maps that open without waiting for a picture that few of them show. */
export function hillshadeAddress(record: ServedCanvas, client: QueryClient): string {
  const address = scheme + hillshadeKeyOf(record)
  unmade = { address, make: () => client.query(canvasHillshadeQuery(record)).catch(() => null) }
  return address
}

export const isHillshadeAddress = (address: string | null) => !!address?.startsWith(scheme)

/** Where a map's picture can be loaded from. It is made now if need be, and null if that fails. */
export const pictureAddress = (address: string): string | null | Promise<string | null> =>
  address === unmade?.address ? unmade.make() : address
