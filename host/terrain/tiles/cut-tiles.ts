/**
 * Cuts terrain tiles out of a raster: several cutters side by side, each with a share of the
 * keys. The finished tiles wait on disk, because those of a large course fill gigabytes.
 */
import { mkdtemp, open, readFile, rm, writeFile } from 'node:fs/promises'
import { availableParallelism, endianness } from 'node:os'
import { basename, join } from 'node:path'
import { setImmediate as nextRound } from 'node:timers/promises'
import { terrainSamples } from '../../../course/sources/terrain/terrain-grid'
import { encodeTerrainTile } from '../../../course/sources/terrain/terrain-tile'
import type { TileKey } from '../../../server/types/terrain-builds'
import { TransportFailure } from '../../network/http-request'
import { runProgram } from '../../processes/run-program'
import { createTaskSlots } from '../../task-slots'
import type { ChildEnvironment } from '../environment/environment-layout'
import { removeTempDir } from '../temp-dirs'
import { type CompressorPool, createCompressorPool } from './compressor-pool'

/** An encoded tile on disk. */
export interface StoredTile {
  path: string
  size: number
}

/** What a cutter is given: the file with its keys, and the folder it writes to. */
export interface CutterFiles {
  only: string
  out: string
}

export interface TileCutter {
  python: string
  script: string
  environment: ChildEnvironment
}

/** One core is left to the player. */
export const cutterCount = Math.max(1, availableParallelism() - 1)

const tilesPerGroup = 24

let lastTurn: Promise<unknown> = Promise.resolve()
/**
 * Lets one caller go on in each round of the event loop: starting a program and encoding a
 * tile hold it up for a moment, and requests of pages get in between.
 */
const takeTurn = () => (lastTurn = lastTurn.then(() => nextRound()))

export function groupTileKeys(keys: readonly TileKey[], parallel: number): TileKey[][] {
  const sorted = [...keys].sort((a, b) => a[0] - b[0] || a[1] - b[1] || a[2] - b[2])
  const groupCount = Math.max(1, Math.min(parallel, Math.ceil(keys.length / tilesPerGroup)))
  const size = Math.ceil(keys.length / groupCount)
  const groups: TileKey[][] = []
  for (let start = 0; start < sorted.length; start += size) {
    groups.push(sorted.slice(start, start + size))
  }
  return groups
}

/** Answers the tiles group by group, in the order of their keys. */
export async function cutTiles(options: {
  cutter: TileCutter
  keys: readonly TileKey[]
  argumentsFor: (files: CutterFiles) => string[]
  parallel: number
  /** Where the encoded tiles are written. */
  storeFolder: string
  signal: AbortSignal
  /** Packing a tile takes ten times as long as cutting it, so one that is only cut counts little. */
  onProgress: (done: number) => void
}): Promise<StoredTile[]> {
  const { keys, parallel, onProgress } = options
  const pool = createCompressorPool(cutterCount)
  const inCutterSlot = createTaskSlots(parallel)
  // Only so many tiles are in memory at once, however many groups have been cut.
  const inEncoderSlot = createTaskSlots(2 * cutterCount)
  const done = new Map<number, number>()
  let failed = false
  try {
    const groups = groupTileKeys(keys, parallel).map((group, index) =>
      inCutterSlot(async () => {
        if (failed) return []
        try {
          return await cutGroup(group, {
            ...options,
            pool,
            inEncoderSlot,
            onProgress(count) {
              done.set(index, count)
              onProgress([...done.values()].reduce((sum, each) => sum + each, 0))
            },
          })
        } catch (error) {
          failed = true
          throw error
        }
      }),
    )
    // Every group has ended and cleaned up before a failure is told.
    await Promise.allSettled(groups)
    return (await Promise.all(groups)).flat()
  } finally {
    pool.close()
  }
}

async function cutGroup(
  keys: TileKey[],
  options: {
    cutter: TileCutter
    argumentsFor: (files: CutterFiles) => string[]
    storeFolder: string
    signal: AbortSignal
    onProgress: (done: number) => void
    pool: CompressorPool
    inEncoderSlot: ReturnType<typeof createTaskSlots>
  },
): Promise<StoredTile[]> {
  const { cutter, pool, inEncoderSlot, storeFolder, signal } = options
  let cut = 0
  let packed = 0
  const reportProgress = () => options.onProgress(0.1 * cut + 0.9 * packed)
  const folder = await mkdtemp(join(cutter.environment.TMPDIR, 'qz-tiles-'))
  try {
    const only = join(folder, 'only.json')
    const out = join(folder, 'out')
    await writeFile(only, JSON.stringify(keys))
    await takeTurn()
    const end = await runProgram(
      cutter.python,
      ['-I', cutter.script, ...options.argumentsFor({ only, out })],
      {
        environment: cutter.environment,
        keep: 4000,
        signal,
        onLine(line) {
          const [, count] = /^(\d+)\/\d+ tiles$/.exec(line.trim()) ?? []
          if (!count) return
          cut = Number(count)
          reportProgress()
        },
      },
    )
    signal.throwIfAborted()
    if (end.how === 'not started') throw new Error(`tile_dem.py could not start: ${end.errors}`)
    if (end.code !== 0) {
      const lines = end.errors.trim().split(/\r?\n/).slice(-3).join(' | ')
      // GDAL's words for a server that gives no answer, and for one that is gone in mid-read.
      const Failure = /CURL error|\/vsicurl\//.test(lines) ? TransportFailure : Error
      throw new Failure(`tile_dem.py exited ${end.code ?? end.endedBy}: ${lines}`)
    }

    const { tiles } = JSON.parse(await readFile(join(out, 'tiles.json'), 'utf8')) as {
      tiles: { file: string; level: number; y: number; x: number }[]
    }
    const encoded = tiles.map(({ file, ...key }) =>
      inEncoderSlot(async () => {
        signal.throwIfAborted()
        const raw = join(out, basename(file))
        const heights = await readHeights(raw)
        await takeTurn()
        const { bytes } = await encodeTerrainTile({ key, heights }, pool.compress)
        const path = join(storeFolder, `${key.level}_${key.y}_${key.x}`)
        await Promise.all([writeFile(path, bytes), rm(raw)])
        packed++
        reportProgress()
        return { path, size: bytes.length }
      }),
    )
    await Promise.allSettled(encoded)
    return await Promise.all(encoded)
  } finally {
    await removeTempDir(folder)
  }
}

const sampleCount = terrainSamples * terrainSamples

async function readHeights(path: string): Promise<Float32Array> {
  const heights = new Float32Array(sampleCount)
  const bytes = new Uint8Array(heights.buffer)
  const file = await open(path)
  try {
    const { bytesRead } = await file.read(bytes, 0, bytes.length, 0)
    if (bytesRead < bytes.length) throw new Error(`${basename(path)} holds too few heights`)
  } finally {
    await file.close()
  }
  if (endianness() === 'LE') return heights
  const written = new DataView(heights.buffer)
  return heights.map((_, index) => written.getFloat32(4 * index, true))
}
