/**
 * Turns what is stored for a course into everything it is drawn from, on its canvas. A stage
 * that cannot read its rows says so on the console and stays empty; the course still loads.
 */

import { isSame } from '../../basics/is-same'
import type { LayerSource } from '../../catalogs/osm-element'
import { canvasBox, openRing } from '../../geometry/canvas-geometry'
import { makeCanvasProjector } from '../../geometry/canvas-projection'
import type { Projector, Ring } from '../../geometry/point'
import { setRingOsmRef } from '../document/shape-provenance'
import { holeShapesFromRoutings } from '../golf/golf-shape'
import { buildOsmGolf } from '../golf/golf-stage'
import { isGroundShape } from '../golf/golf-surface-kinds'
import { canvasKeyOf } from '../golf/place-golf-ring'
import { choosePlayedBoundary } from '../golf/played-boundary'
import { readGolfElements } from '../golf/read-golf-elements'
import { groundBandsFromShapes } from '../map/ground-bands'
import { isSwitchedOff, layerSourcesOf, type MapRows } from '../map/layer-sources'
import type { GroundBandSource, OsmCtx, OsmGolf } from '../map/map-context'
import { projectLine } from '../map/project-ring'
import { readMapContext } from '../map/read-map-context'
import type { CanvasHeightmap } from '../terrain/canvas-heightmap'
import { heightmapFromTiles } from '../terrain/ground-heightmap'
import { readRawHeightmap } from '../terrain/heightmap16'
import { type TileAffine, withTerrainTileAffines } from '../terrain/terrain-grid'
import type { EncodedTerrainTile } from '../terrain/terrain-tile'
import { TerrainTileSet } from '../terrain/terrain-tile-set'
import { cropTreeTiles, type PlacedTileRow, withTreeTileAffines } from '../trees/tree-tile-row'
import type { CanvasRock } from './canvas-rock'
import { lonLatBoxAround, outerCanvasBox } from './query-box'
import { readableRoutings } from './readable-rows'
import { rocksToCanvas } from './rocks-to-canvas'
import type { LonLatBox, SourceProvider } from './source-provider'
import type { TraceInput } from './trace-input'

export type TraceResult = {
  osmCtx: OsmCtx
  /** Missing when the golf surfaces could not be read or are switched off. */
  osmGolf?: OsmGolf
  canopyForestRings: never[]
  canopyTreePoints: never[]
  osmForestRingsWithDensity: null
  rocks: CanvasRock[]
  treeTiles: PlacedTileRow[]
  treeStores?: unknown[]
  terrainTiles: PlacedTerrainTile[]
  heightmap?: CanvasHeightmap
  groundBands?: GroundBandSource[]
  parkingTiers?: { points: Ring; ramp?: true }[]
  /** Why the map's rows could not be read. */
  mapUnread?: string
}

/**
 * What the next trace may take over from this one. Most versions of a course change its golf, and leave
 * the map around it as it was.
 */
export type TraceMemory = { map?: { readFrom: unknown; context: OsmCtx } }

type PlacedTerrainTile = EncodedTerrainTile & { affine: TileAffine }

type Trace = {
  input: TraceInput
  provider: SourceProvider
  log: (text: string) => void
  /** With the map's offset, and without it. */
  project: Projector
  projectGround: Projector
  box: LonLatBox
  horizonBox?: LonLatBox
}

export async function traceCourse(
  input: TraceInput,
  provider: SourceProvider,
  memory: TraceMemory = {},
): Promise<TraceResult> {
  const { center, canvasSize, outerCanvasSize, horizonCanvasSize = 0 } = input
  const sinceStart = stopwatch()
  const trace: Trace = {
    input,
    provider,
    log: text => console.log(`[trace ${sinceStart()}] ${text}`),
    project: makeCanvasProjector(input, canvasSize, input.osmShiftMeters),
    projectGround: makeCanvasProjector(input, canvasSize),
    box: outerCanvasBox(input),
    ...(horizonCanvasSize > outerCanvasSize && {
      horizonBox: lonLatBoxAround(center, horizonCanvasSize),
    }),
  }
  const { rows, mapUnread } = await readMapRows(trace)
  const source = layerSourcesOf(rows, null, null, input.partSources)
  const { holeRoutings: _, ...around } = input
  const readFrom = [around, rows?.syncedAt == null, rows?.layers]
  if (!memory.map || !isSame(memory.map.readFrom, readFrom)) {
    memory.map = { readFrom, context: await traceMapContext(trace, source) }
  }
  const osmCtx = memory.map.context
  const golf = await traceGolf(trace, source)
  const rocks = await traceRocks(trace)
  const trees = await traceTrees(trace)
  const terrainTiles = await traceTerrain(trace)
  const heightmap = await traceHeightmap(trace, terrainTiles)
  const parkingTiers = await traceParkingTiers(trace)
  return {
    osmCtx,
    ...golf,
    canopyForestRings: [],
    canopyTreePoints: [],
    osmForestRingsWithDensity: null,
    rocks,
    ...trees,
    terrainTiles,
    ...(heightmap && { heightmap }),
    ...(parkingTiers.length > 0 && { parkingTiers }),
    ...(mapUnread !== undefined && { mapUnread }),
  }
}

function stopwatch(): () => string {
  const start = Date.now()
  return () => `${((Date.now() - start) / 1000).toFixed(1)} s`
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

async function readMapRows({ provider, box, log }: Trace) {
  const elapsed = stopwatch()
  let rows: MapRows | null = null
  try {
    rows = await provider.getOsmContext(box)
  } catch (error) {
    const message = messageOf(error)
    log(`map rows FAILED: ${message}`)
    return { rows, mapUnread: message || "the map's rows could not be read" }
  }
  const counts = Object.entries(rows?.layers ?? {}).map(
    ([table, layer]) => `${table} ${layer?.elements?.length ?? 0}`,
  )
  log(`map rows in ${elapsed()}: ${rows ? counts.join(', ') : 'unavailable'}`)
  return { rows }
}

async function traceMapContext({ input, log, project, projectGround }: Trace, source: LayerSource) {
  const { canvasSize, outerCanvasSize, partSources } = input
  const elapsed = stopwatch()
  let sinceStage = stopwatch()
  const context = await readMapContext({
    canvasSize,
    outerCanvasSize,
    projector: project,
    groundProjector: projectGround,
    source,
    isOff: stage => isSwitchedOff(stage, partSources),
    onProgress: () => {
      sinceStage = stopwatch()
    },
    onStageDone: (stage, count) => log(`stage ${stage}: ${count} in ${sinceStage()}`),
    onStageFailed: (stage, message) =>
      log(`stage ${stage} FAILED after ${sinceStage()}: ${message}`),
  })
  log(`all context stages in ${elapsed()}`)
  return context
}

async function traceGolf(
  trace: Trace,
  source: LayerSource,
): Promise<Pick<TraceResult, 'osmGolf' | 'groundBands'>> {
  const { input, provider, log, project, projectGround, box } = trace
  const canvasKey = canvasKeyOf(input.center, input.canvasSize, input.outputCrs)
  const elapsed = stopwatch()
  let groundBands: GroundBandSource[] | undefined
  try {
    if (isSwitchedOff('golf', input.partSources)) throw new Error('golf surfaces switched off')
    const stored = await provider.getGolfShapes?.(box)
    const shapes = stored?.filter(({ removed }) => !removed)

    const ground = shapes?.filter(isGroundShape) ?? []
    if (ground.length > 0) {
      groundBands = groundBandsFromShapes(ground, project, projectGround, canvasKey)
      log(`world ground: ${groundBands.length} pieces over the canvas`)
    }

    const readMapGolf = async () => readGolfElements((await source('golf')).elements)
    let osmGolf: OsmGolf
    if (shapes) {
      const played = shapes.filter(shape => !isGroundShape(shape))
      const surfaces = played.filter(({ kind }) => kind !== 'hole')
      let holes = played.filter(({ kind }) => kind === 'hole')
      if (input.directoryId) {
        holes = holeShapesFromRoutings(readableRoutings(input.holeRoutings))
      } else if (holes.length === 0) {
        holes = (await readMapGolf()).filter(({ kind }) => kind === 'hole')
      }
      const built = buildOsmGolf([...surfaces, ...holes], project, projectGround, canvasKey)
      osmGolf = choosePlayedBoundary(built, input.canvasSize)
    } else {
      osmGolf = buildOsmGolf(await readMapGolf(), project)
    }
    const { holes, greens, bunkers } = osmGolf
    log(
      `golf surfaces in ${elapsed()}: ${holes.length} holes, ${greens.length} greens, ${bunkers.length} bunkers`,
    )
    return { osmGolf, ...(groundBands && { groundBands }) }
  } catch (error) {
    log(`golf surfaces FAILED after ${elapsed()}: ${messageOf(error)}`)
    return groundBands ? { groundBands } : {}
  }
}

async function traceRocks({ input, provider, log, project, box }: Trace): Promise<CanvasRock[]> {
  if (!input.directoryId || !provider.getRocks) return []
  try {
    const stored = await provider.getRocks(input.directoryId, box)
    const rocks = rocksToCanvas(stored, project, input.canvasSize)
    if (rocks.length > 0) log(`rocks: ${rocks.length} stored over the canvas`)
    return rocks
  } catch (error) {
    log(`rocks FAILED: ${messageOf(error)} — none placed`)
    return []
  }
}

async function traceTrees({
  input,
  provider,
  log,
  project,
  box,
}: Trace): Promise<Pick<TraceResult, 'treeTiles' | 'treeStores'>> {
  if (!provider.getTreeTiles) return { treeTiles: [] }
  try {
    const tiles = withTreeTileAffines(await provider.getTreeTiles(box), project)
    const treeTiles = cropTreeTiles(tiles, canvasBox(input.canvasSize, input.outerCanvasSize))
    const treeStores = await provider.getTreeStores?.(box)
    if (treeTiles.length > 0) {
      log(`tree tiles: ${treeTiles.length} over the canvas, ${treeStores?.length ?? '?'} stores`)
    }
    return { treeTiles, ...(treeStores && { treeStores }) }
  } catch (error) {
    log(`tree tiles FAILED: ${messageOf(error)} — the trace's trees only`)
    return { treeTiles: [] }
  }
}

async function traceTerrain(trace: Trace): Promise<PlacedTerrainTile[]> {
  const { input, provider, log, projectGround, box, horizonBox } = trace
  if (!input.directoryId || !provider.getTerrainTiles) return []
  try {
    const stored = await provider.getTerrainTiles(input.directoryId, box, horizonBox)
    const tiles = withTerrainTileAffines(stored, projectGround)
    const reach = horizonBox ? ' and out to its horizon' : ''
    if (tiles.length > 0) log(`terrain tiles: ${tiles.length} over the canvas${reach}`)
    return tiles
  } catch (error) {
    log(`terrain tiles FAILED: ${messageOf(error)} — the heightmap only`)
    return []
  }
}

async function traceHeightmap(
  { input, provider }: Trace,
  tiles: PlacedTerrainTile[],
): Promise<CanvasHeightmap | undefined> {
  const { rawHeightmapUrl, minMaxInner } = input
  if (rawHeightmapUrl && minMaxInner) {
    try {
      if (!provider.fetchBinary) throw new Error('nothing to download it with')
      const { sizeMeters, minMeters, maxMeters } = minMaxInner
      return readRawHeightmap(await provider.fetchBinary(rawHeightmapUrl), {
        canvasSizeMeters: sizeMeters,
        minMeters,
        maxMeters,
      })
    } catch (error) {
      console.warn(`[trace] heightmap unavailable: ${messageOf(error)}`)
    }
  }
  if (tiles.length === 0 || !provider.terrainCompression) return undefined
  const set = TerrainTileSet.ofEncoded(tiles, provider.terrainCompression)
  return heightmapFromTiles(set, tiles, input)
}

async function traceParkingTiers({ provider, projectGround, box }: Trace) {
  const rows = (await provider.getParkingTiers?.(box)) ?? []
  return rows.map(({ id, ring, ramp }): { points: Ring; ramp?: true } => ({
    points: setRingOsmRef(openRing(projectLine(ring, projectGround)), `way/${id}`),
    ...(ramp && { ramp: true }),
  }))
}
