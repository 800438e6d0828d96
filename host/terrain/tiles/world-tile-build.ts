/**
 * Makes the terrain tiles that the shared cache lacks for a course: asks which, has the
 * rasters made, cuts them, uploads the tiles and lets the server list them.
 */
import { mkdtemp } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import type { ApiAuth } from '../../../bridge/types/sync'
import type {
  ElevationSourceItem,
  TerrainJobPayload,
  TerrainPlan,
} from '../../../bridge/types/terrain'
import { terrainResolution } from '../../../course/catalogs/canvas-plan'
import { metresPerDegree } from '../../../course/geometry/degree-length'
import { utmDefinition } from '../../../course/geometry/utm-definition'
import type { TileKey, TilePlan } from '../../../server/types/terrain-builds'
import { errorMessage, isLoginRefused } from '../../error-message'
import { TransportFailure } from '../../network/http-request'
import type { ComputeProgress, TerrainRunResult } from '../runner/run-terrain'
import { removeTempDir } from '../temp-dirs'
import {
  type CutterFiles,
  cutTiles,
  cutterCount,
  type StoredTile,
  type TileCutter,
} from './cut-tiles'
import { type TerrainClient, terrainClient } from './terrain-client'
import { packTileBatches, readTileBatch } from './tile-batches'

export interface WorldTileRequest {
  directoryId: string
  datasetKey: string
  center: { lon: number; lat: number }
  items: ElevationSourceItem[]
  plan?: TerrainPlan
}

export interface WorldTileBuild {
  buildId: string
  plan: TilePlan
  /** Tiles the server has stored. */
  cut: number
  manifests: unknown
}

export interface WorldTileTools {
  cutter: TileCutter
  runTerrain: (
    payload: TerrainJobPayload,
    onProgress: (progress: ComputeProgress) => void,
  ) => Promise<TerrainRunResult>
  onProgress: (progress: ComputeProgress) => void
  signal: AbortSignal
  now?: () => number
  sleep?: (milliseconds: number) => Promise<unknown>
}

/** The steps of a build, each with its stretch of the whole. The rasters are made from 2 to 55. */
const steps = {
  'tile-plan': { label: 'Planning the tiles the world lacks', from: 0, to: 2 },
  'tile-cut-inner': { label: 'Cutting the inner tiles', from: 55, to: 70 },
  'tile-cut-outer': { label: 'Cutting the outer tiles', from: 70, to: 85 },
  'tile-cut-global': { label: 'Cutting the coarse ground beneath', from: 85, to: 88 },
  'tile-upload': { label: 'Uploading the tiles', from: 88, to: 98 },
  'tile-finish': { label: 'Making the manifests', from: 98, to: 100 },
}
const rastersFrom = 2
const rastersTo = 55

const metresPerUnit = new Map([
  ['feet', 0.3048],
  ['us-survey-feet', 1200 / 3937],
])

const givingUpMs = 15_000
const givingUpPauses = [2000, 5000]
const manifestsMs = 25 * 60 * 1000
const manifestsPollMs = 2000
/** How long the server may be out of reach once the tiles are cut, which took the longest. */
const lostConnectionMs = 60_000
const lostConnectionRestMs = 2000

/** Tiles that were cut for the server, and what it was told of them. */
type CutTiles = {
  request: WorldTileRequest
  buildId: string
  tilePlan: TilePlan
  storeFolder: string
  cut: StoredTile[]
  datum: TerrainRunResult['datum']
}

/** Tiles whose login expired before they were sent. The next one sends them, and cuts none anew. */
let unsent: CutTiles | undefined

async function takeUnsent(request: WorldTileRequest): Promise<CutTiles | undefined> {
  const tiles = unsent
  unsent = undefined
  if (!tiles || isDeepStrictEqual(tiles.request, request)) return tiles
  await removeTempDir(tiles.storeFolder)
  return undefined
}

const tileCount = (count: number) => (count === 1 ? '1 tile' : `${count} tiles`)

export async function runWorldTileBuild(
  auth: ApiAuth,
  request: WorldTileRequest,
  tools: WorldTileTools,
): Promise<WorldTileBuild> {
  const server = terrainClient(auth)
  const { directoryId, datasetKey, plan } = request
  const { signal } = tools
  const report = (id: keyof typeof steps, stepPercent: number, stepDetail?: string) => {
    const { label, from, to } = steps[id]
    tools.onProgress({
      stepId: id,
      stepLabel: label,
      stepPercent,
      overallPercent: from + ((to - from) * stepPercent) / 100,
      ...(stepDetail !== undefined && { stepDetail }),
    })
  }

  report('tile-plan', 0)
  let tiles = await takeUnsent(request)
  const { buildId } =
    tiles ??
    (await server.directory('begin terrain build', signal).beginTerrainBuild(directoryId, {
      datasetKey,
      files: [],
      processorVersion: 2,
      ...(plan && { plan }),
    }))
  let storeFolder = tiles?.storeFolder
  try {
    if (!tiles) {
      const tilePlan = await server.builds('tile plan', signal).getTilePlan(buildId)
      storeFolder = await mkdtemp(join(tools.cutter.environment.TMPDIR, 'qz-tiles-'))
      tiles = {
        request,
        buildId,
        tilePlan,
        storeFolder,
        ...(await cutMissing(tilePlan, storeFolder)),
      }
    }
    const stored = await upload(tiles.cut)
    report('tile-finish', 0)
    const manifests = await finishBuild(server, buildId, request, tiles.datum, tools)
    report('tile-finish', 100)
    return { buildId, plan: tiles.tilePlan, cut: stored, manifests }
  } catch (error) {
    if (tiles && isLoginRefused(error)) {
      unsent = tiles
      storeFolder = undefined
    } else await giveUp(errorMessage(error))
    throw error
  } finally {
    if (storeFolder) await removeTempDir(storeFolder)
  }

  async function cutMissing(tilePlan: TilePlan, storeFolder: string) {
    const { inner, outer, global, reused } = tilePlan
    const wanted = inner.length + outer.length + (global?.tiles.length ?? 0)
    report('tile-plan', 100, `${wanted} to cut, ${reused} reused`)
    const cutStep = async (
      id: keyof typeof steps,
      keys: TileKey[],
      argumentsFor: (files: CutterFiles) => string[],
      parallel = cutterCount,
    ) => {
      if (keys.length === 0) return []
      report(id, 0, tileCount(keys.length))
      const cut = await cutTiles({
        cutter: tools.cutter,
        keys,
        parallel,
        storeFolder,
        signal,
        argumentsFor,
        onProgress: done =>
          report(
            id,
            Math.min(99, Math.round((done / keys.length) * 100)),
            `${Math.floor(done)} of ${keys.length}`,
          ),
      })
      report(id, 100, `${cut.length} cut`)
      return cut
    }

    const cut: StoredTile[] = []
    let datum: TerrainRunResult['datum']
    if (inner.length > 0 || outer.length > 0) {
      const run = await tools.runTerrain(rasterPayload(request, tilePlan), progress =>
        tools.onProgress({
          ...progress,
          ...(progress.overallPercent !== undefined && {
            overallPercent:
              rastersFrom + ((rastersTo - rastersFrom) * progress.overallPercent) / 100,
          }),
        }),
      )
      try {
        const { demFiles } = run
        if (!demFiles?.inner) throw new Error('the terrain run produced no DEM to cut')
        datum = run.datum
        const operation = datum?.operation ? ['--operation', String(datum.operation)] : []
        const scale = String(metresPerUnit.get(demFiles.unit ?? '') ?? 1)
        const from = (dem: string, level: string) => (files: CutterFiles) => [
          ...['--dem', dem, '--out', files.out, '--level', level, '--only', files.only],
          ...['--z-scale', scale, ...operation, '--progress-every', '8'],
        ]
        cut.push(...(await cutStep('tile-cut-inner', inner, from(demFiles.inner, '0'))))
        const outerDem = demFiles.outer ?? demFiles.inner
        cut.push(...(await cutStep('tile-cut-outer', outer, from(outerDem, '1'))))
      } finally {
        await removeTempDir(run.tmpDir)
      }
    }
    if (global) {
      const level = String(global.tiles[0]?.[0] ?? 6)
      const from = (files: CutterFiles) => [
        ...['--glo30', ...global.box.map(String), '--out', files.out, '--level', level],
        ...['--only', files.only, '--name', 'glo30', '--progress-every', '8'],
      ]
      const cutGlobal = () => cutStep('tile-cut-global', global.tiles, from, 1)
      // Its heights come from a server of their own.
      cut.push(...(await untilAnswered(tools, cutGlobal)))
    }
    return { cut, datum }
  }

  /** The server waits for the build until it hears of this. */
  async function giveUp(reason: string): Promise<void> {
    const { sleep = wait } = tools
    for (const pause of [0, ...givingUpPauses]) {
      if (pause > 0) await sleep(pause)
      try {
        await server
          .directory('give up terrain build', AbortSignal.timeout(givingUpMs))
          .completeTerrainBuild(directoryId, buildId, { error: reason })
        return
      } catch (error) {
        console.warn(`[terrain] build ${buildId}: ${errorMessage(error)}`)
      }
    }
  }

  async function upload(tiles: StoredTile[]): Promise<number> {
    if (tiles.length === 0) return 0
    report('tile-upload', 0, tileCount(tiles.length))
    const batches = packTileBatches(tiles)
    let stored = 0
    for (const [index, batch] of batches.entries()) {
      signal.throwIfAborted()
      const bytes = await readTileBatch(batch)
      const answer = await untilAnswered(tools, () =>
        server.builds('upload tiles').uploadTiles(buildId, bytes),
      )
      stored += answer.stored
      const percent = Math.round(((index + 1) / batches.length) * 100)
      report('tile-upload', percent, `${stored} of ${tiles.length} stored`)
    }
    return stored
  }
}

/** For what may be asked of a server twice. */
async function untilAnswered<Answer>(
  { signal, now = () => performance.now(), sleep = wait }: WorldTileTools,
  ask: () => Promise<Answer>,
): Promise<Answer> {
  let lostAt: number | undefined
  while (true) {
    try {
      return await ask()
    } catch (error) {
      lostAt ??= now()
      const isWorthATry = error instanceof TransportFailure && !signal.aborted
      if (!isWorthATry || now() - lostAt > lostConnectionMs) throw error
    }
    await sleep(lostConnectionRestMs)
  }
}

async function finishBuild(
  server: TerrainClient,
  buildId: string,
  { center }: WorldTileRequest,
  datum: unknown,
  tools: WorldTileTools,
): Promise<unknown> {
  const { now = () => performance.now(), sleep = wait } = tools
  const builds = server.builds('finish tile build')
  let answer = await untilAnswered(tools, () =>
    builds.finishTiles(buildId, {
      files: {},
      outputCrs: utmDefinition(center),
      sizeBytes: 0,
      wait: false,
      ...(datum !== undefined && { datum }),
    }),
  )
  const since = now()
  while (true) {
    if (answer.state === 'failed') {
      throw new Error(`finish tile build failed: ${answer.error ?? 'the manifests were not made'}`)
    }
    if (!answer.pending) return answer.manifests
    if (now() - since > manifestsMs) {
      throw new Error("the server did not make the build's manifests in time")
    }
    await sleep(manifestsPollMs)
    answer = await untilAnswered(tools, () => builds.getTilesState(buildId))
  }
}

/** What the terrain runner is asked for: rasters of heights alone. */
export function rasterPayload(
  { directoryId, center, items }: WorldTileRequest,
  { innerMeters = 200, outerMeters }: TilePlan,
): TerrainJobPayload {
  return {
    ownerId: 'terrain-cache',
    courseId: directoryId,
    courseTitle: `tiles ${directoryId}`,
    outputFolder: directoryId,
    tasksEnabled: {
      terrain: true,
      heightmaps: false,
      overlays: { google: false, bing: false, hillshade: false, outer: false },
    },
    coordinates: {
      inner: square(center, innerMeters),
      outer: outerMeters ? square(center, outerMeters) : [],
      center: [center.lon, center.lat],
    },
    distance: innerMeters / 1000,
    ...(outerMeters && { outerDistance: outerMeters / 1000 }),
    dataSource: { items },
    resolution: terrainResolution,
  }
}

// Degrees of longitude keep a span nearer to the poles here than in `squareAround`.
function square({ lon, lat }: { lon: number; lat: number }, sideM: number) {
  const north = sideM / 2 / metresPerDegree
  const east = north / Math.max(Math.cos((lat * Math.PI) / 180), 0.05)
  return [
    [lon - east, lat - north],
    [lon + east, lat - north],
    [lon + east, lat + north],
    [lon - east, lat + north],
    [lon - east, lat - north],
  ] satisfies [number, number][]
}
