/**
 * Everything around a golf course that its map rows describe. One stage reads one layer; a
 * stage that fails leaves its layer empty and the others go on.
 */

import type { LayerSource } from '../../catalogs/osm-element'
import { pathSurfaces, stepsSurfaces } from '../../catalogs/surfaces/surface-classes'
import { canvasBox, clipRingToBox, isInBox } from '../../geometry/canvas-geometry'
import type { AxisBox, Projector, Ring } from '../../geometry/point'
import { copyRingProvenance } from '../document/shape-provenance'
import { bridgeKindOf, bridgesFromLines } from './bridges'
import { clipLines, clipRoads } from './clip-map-lines'
import { houseStage } from './house-stage'
import { dropHousesInWater } from './houses-in-water'
import { infrastructureStage } from './infrastructure-stage'
import { projectLandcover, readLandcover } from './landcover-stage'
import { projectLandmarks, readLandmarks } from './landmarks-stage'
import type { OsmCtx } from './map-context'
import { projectRoads, readRoads } from './roads-stage'
import { projectTrees, readTrees } from './trees-stage'
import { waterStage } from './water-stage'

export type MapStage =
  'houses' | 'roads' | 'trees' | 'water' | 'landcover' | 'infrastructure' | 'landmarks'

export type MapContextOptions = {
  canvasSize: number
  outerCanvasSize?: number
  /** Puts map geometry on the canvas, with the map's offset. */
  projector: Projector
  /** Without the offset, for what was placed by hand. */
  groundProjector?: Projector
  source: LayerSource
  isOff?: (stage: MapStage) => boolean
  onProgress?: (stage: MapStage) => void
  onStageDone?: (stage: MapStage, count: number) => void
  onStageFailed?: (stage: MapStage, message: string) => void
}

const clipMarginM = 2
const pathLike = new Set([...pathSurfaces, ...stepsSurfaces])

export async function readMapContext(options: MapContextOptions): Promise<OsmCtx> {
  const { canvasSize, outerCanvasSize = canvasSize, projector: project, source } = options
  const projectGround = options.groundProjector ?? project
  const box = canvasBox(canvasSize, outerCanvasSize, clipMarginM)

  async function run<T>(
    stage: MapStage,
    empty: T,
    read: () => Promise<T>,
    countOf: (output: T) => number,
  ): Promise<T> {
    if (options.isOff?.(stage)) return empty
    options.onProgress?.(stage)
    let output = empty
    try {
      output = await read()
    } catch (error) {
      options.onStageFailed?.(stage, error instanceof Error ? error.message : String(error))
    }
    options.onStageDone?.(stage, countOf(output))
    return output
  }
  const runList = <Entry>(stage: MapStage, read: () => Promise<Entry[]>) =>
    run(stage, [], read, list => list.length)

  const houses = await runList('houses', () => houseStage(source, project))
  const roads = await runList('roads', async () => projectRoads(await readRoads(source), project))
  const wood = await run(
    'trees',
    { trees: [], forests: [] },
    async () => projectTrees(await readTrees(source), project, box),
    countWood,
  )
  const water = await run(
    'water',
    { rings: [], oceanRings: [], islands: [], lines: [] },
    () => waterStage(source, project),
    ({ rings, oceanRings, lines }) => rings.length + oceanRings.length + lines.length,
  )
  const landcover = await runList('landcover', async () =>
    projectLandcover(await readLandcover(source), project, box),
  )
  const infrastructure = await run(
    'infrastructure',
    { lines: [], bridgeAreas: [] },
    () => infrastructureStage(source, project),
    ({ lines }) => lines.length,
  )
  const landmarks = await runList('landmarks', async () =>
    projectLandmarks(await readLandmarks(source), project, projectGround),
  )

  const oceanRings = clipRings(water.oceanRings, box)
  const waterRings = [...clipRings(water.rings, box), ...oceanRings]
  const roadLines = clipRoads(roads, box)
  const bridgeRoads = roadLines.map(({ points, surface, isBridge, tags }) => ({
    points,
    kind: bridgeKindOf(tags, pathLike.has(surface)),
    isTaggedBridge: isBridge,
    tags,
  }))
  return {
    houseRings: dropHousesInWater(clipAreas(houses, box), waterRings),
    roadLines,
    osmTreePoints: wood.trees.filter(({ point }) => isInBox(point, box)),
    osmForestRings: clipAreas(wood.forests, box),
    waterRings,
    oceanRings,
    waterIslandRings: clipRings(water.islands, box),
    waterwayLines: clipLines(water.lines, box).map(line => ({
      ...line,
      ...(line.widthSamples && { widthSamples: structuredClone(line.widthSamples) }),
    })),
    landcoverRings: clipAreas(landcover, box),
    infrastructureLines: clipLines(infrastructure.lines, box),
    landmarks: landmarks.filter(({ point }) => isInBox(point, box)),
    bridges: bridgesFromLines(bridgeRoads, project),
    bridgeAreas: infrastructure.bridgeAreas,
    omitVectorWater: water.rings.length + water.oceanRings.length + water.lines.length > 0,
    omitVectorTrees: countWood(wood) > 0,
    omitVectorPaths: roads.length > 0,
    clipBounds: box,
  }
}

function countWood({ trees, forests }: ReturnType<typeof projectTrees>): number {
  return trees.length + forests.filter(({ points }) => points.length >= 3).length
}

function clipRings(rings: readonly Ring[], box: AxisBox): Ring[] {
  return clipAreas(
    rings.map(points => ({ points })),
    box,
  ).map(({ points }) => points)
}

function clipAreas<T extends { points: Ring }>(entries: readonly T[], box: AxisBox): T[] {
  return entries.flatMap(entry => {
    const points = copyRingProvenance(clipRingToBox(entry.points, box), entry.points)
    return points.length >= 3 ? [{ ...entry, points }] : []
  })
}
