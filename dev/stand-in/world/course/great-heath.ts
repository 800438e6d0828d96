/**
 * The world's one large course: eighteen holes in five kilometres of town, woods and fields, with
 * all that a course can have beside its map. Making it takes a second, so it is made once.
 */

import { treeSpeciesOf } from '../../../../course/catalogs/trees/tree-species-choice'
import { areaTest } from '../../../../course/draft/plants/tree-areas'
import { openRing } from '../../../../course/geometry/canvas-geometry'
import { makeCanvasProjector } from '../../../../course/geometry/canvas-projection'
import type { Frame } from '../../../../course/geometry/frame'
import type { Point, Ring } from '../../../../course/geometry/point'
import type { GolfShape } from '../../../../course/sources/golf/golf-shape'
import { unknownTree } from '../../../../course/sources/map/osm-tree'
import type { TreeTileText } from '../../../../course/sources/trace/trace-input'
import { packTree } from '../../../../course/sources/trees/placed-tree'
import { noPlantingObstacles } from '../../../../course/sources/trees/planting-obstacles'
import { plantingPoints } from '../../../../course/sources/trees/planting-points'
import { decodeTreeTile, encodeTreeTile } from '../../../../course/sources/trees/tree-tile-codec'
import { treeIdAt, treeLonLat } from '../../../../course/sources/trees/tree-tile-grid'
import type { MapRock, TreeArea } from '../../../../server/types/map-layers'
import { generateCourse } from '../../../course-rows'
import { standardTees } from './card'
import { furnishHoles, surfacesOf } from './furnish-hole'
import { rockRowsOf } from './rock-rows'
import { yardScenery } from './scenery'
import { type DrawnCourse, lonLatOn, oval } from './small-course'

let generated: ReturnType<typeof generateCourse> | undefined

export function drawGreatHeath(nextId: () => string): DrawnCourse {
  generated ??= generateCourse()
  const { input } = generated
  const { golf: shapes, revision: _, ...rows } = generated.rows
  const { center, canvasSize, outerCanvasSize, outputCrs, osmShiftMeters } = input
  const frame: Frame = { center, canvasSize, outerCanvasSize, outputCrs, osmShiftMeters }
  // Published changes reshape these.
  const golf: GolfShape[] = structuredClone(shapes ?? [])
  const tees = standardTees(nextId, 18)
  const holes = (input.holeRoutings ?? []).map(({ number, par, handicap, line }) => ({
    id: nextId(),
    number,
    par: par ?? 4,
    handicap: handicap ?? number,
    line,
  }))
  const treeAreas = plantedAreas(frame, nextId)
  const rocks: MapRock[] = [
    ...rows.rocks.map(rock => ({ ...rock, id: nextId(), sourceRef: null })),
    ...laidRocks(frame),
  ]
  return {
    frame,
    tees,
    holes: furnishHoles(
      holes,
      surfacesOf(frame, golf),
      tees.map(({ name }) => name),
    ),
    golf,
    rows: {
      ...rows,
      rocks: rockRowsOf(rocks),
      treeTiles: withPlantedTrees(rows.treeTiles, treeAreas, frame),
    },
    rocks,
    treeAreas,
    scenery: yardScenery(rows.map?.buildings?.elements ?? [], frame),
  }
}

/** In the woods between the holes. */
function plantedAreas(frame: Frame, nextId: () => string): TreeArea[] {
  const toLonLat = lonLatOn(frame)
  const around = (east: number, south: number, across: number, along: number): Ring[] => {
    const middle: Point = [frame.canvasSize / 2 + east, frame.canvasSize / 2 + south]
    return [toLonLat(oval(middle, across, along))]
  }
  return [
    {
      id: nextId(),
      polygons: [around(330, -300, 62, 48), around(440, -360, 20, 16)],
      spacingM: 9,
      measuredSpacingM: null,
      mix: [
        { species: 'Tree_Red_Oak', weight: 2 },
        { species: 'Tree_Paper_Birch', weight: 1 },
      ],
      source: 'player',
      title: 'Copse behind the 13th',
    },
    {
      id: nextId(),
      polygons: [around(-450, -320, 55, 62)],
      spacingM: null,
      measuredSpacingM: 11,
      mix: null,
      source: 'osm',
      title: null,
    },
  ]
}

/** Rocks of a wall and a fallen trunk, which have no ids of their own. */
function laidRocks(frame: Frame): MapRock[] {
  const toLonLat = lonLatOn(frame)
  const middle = frame.canvasSize / 2
  const places: [east: number, south: number, kind: string, lengthM?: number][] = [
    [-262, 372, 'log', 7.5],
    ...Array.from({ length: 9 }, (_, index): [number, number, string] => [
      276 + index * 2.2,
      266 + Math.sin(index) * 1.5,
      index % 3 === 0 ? 'slab' : 'boulder',
    ]),
  ]
  return places.map(([east, south, kind, lengthM], index) => {
    const [[lon, lat]] = toLonLat([[middle + east, middle + south]]) as [Point]
    const diameterM = kind === 'log' ? 0.6 : 1.2 + (index % 4) * 0.3
    return {
      id: null,
      lon,
      lat,
      diameterM,
      heightM: diameterM * 0.7,
      yawDeg: (index * 47) % 360,
      kind,
      ...(lengthM && { lengthM }),
      source: 'generated',
      sourceRef: kind === 'log' ? 'wood/fallen-trunk' : 'water/shore-stones',
    }
  })
}

/** Adds the trees that stand in the areas to the tiles they lie in. What players drew was cleared before. */
function withPlantedTrees(tiles: TreeTileText[], areas: TreeArea[], frame: Frame): TreeTileText[] {
  const project = makeCanvasProjector(frame, frame.canvasSize)
  const toLonLat = lonLatOn(frame)
  const added = new Map<string, ReturnType<typeof packTree>[]>()
  const isCleared = areaTest(
    areas.flatMap(({ polygons, source }) => (source === 'player' ? polygons : [])),
  )
  for (const { polygons, spacingM, measuredSpacingM, mix, source } of areas) {
    for (const [outer] of polygons) {
      const ring = openRing(outer!.map(([lon, lat]) => project(lon, lat)))
      const points = plantingPoints(ring, spacingM ?? measuredSpacingM, noPlantingObstacles)
      for (const [index, [lon, lat]] of toLonLat(points).entries()) {
        const heightM = 7 + ((index * 37) % 90) / 10
        const packed = packTree({
          ...unknownTree,
          lon,
          lat,
          heightM,
          crownM: heightM * 0.45,
          species: (mix && treeSpeciesOf({ id: treeIdAt(lon, lat) }, mix)) ?? null,
          source: source === 'player' ? 'player' : 'canopy',
        })
        const key = `${packed.tile.y}:${packed.tile.x}`
        added.set(key, [...(added.get(key) ?? []), packed])
      }
    }
  }
  const merged = tiles.map(tile => {
    const key = `${tile.tileY}:${tile.tileX}`
    const fresh = added.get(key)
    if (!fresh) return tile
    added.delete(key)
    const stored = decodeTreeTile(Buffer.from(tile.trees, 'base64'), tile.osmIds, tile.taxa).filter(
      ({ xq, yq }) => !isCleared(treeLonLat({ y: tile.tileY, x: tile.tileX }, xq, yq)),
    )
    return tileOf(tile.tileY, tile.tileX, [...stored, ...fresh.map(({ packed }) => packed)])
  })
  const own = [...added.values()].map(trees => {
    const { y, x } = trees[0]!.tile
    return tileOf(
      y,
      x,
      trees.map(({ packed }) => packed),
    )
  })
  return [...merged, ...own]
}

function tileOf(tileY: number, tileX: number, trees: Parameters<typeof encodeTreeTile>[0]) {
  const { bytes, osmIds, osmTaxa } = encodeTreeTile(trees)
  const text = Buffer.from(bytes).toString('base64')
  return { tileY, tileX, trees: text, osmIds: osmIds.map(String), taxa: osmTaxa }
}
