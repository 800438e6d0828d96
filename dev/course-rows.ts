/**
 * The stored rows of a course that does not exist: eighteen holes and five kilometres of town,
 * woods and fields around them, some 20,000 map elements, odd ones among them. The same seed
 * gives the same course.
 */
import type { GolfShape } from '../course/sources/golf-shape'
import { packTree } from '../course/sources/placed-tree'
import type { Point } from '../course/sources/point'
import { readGolfElements } from '../course/sources/read-golf-elements'
import type {
  CourseRows,
  ParkingTierRow,
  RockRow,
  TraceInput,
  TreeTileText,
} from '../course/sources/trace-input'
import { encodeTreeTile, type TreeRecord } from '../course/sources/tree-tile-codec'
import { type TreeTileKey, treeTileKey } from '../course/sources/tree-tile-grid'
import { courseHalfHeightM, courseHalfWidthM, type DrawnHole, drawGolf } from './course-rows/golf'
import {
  blob,
  box,
  type Dice,
  diceOf,
  type MapDrawing,
  mapDrawing,
} from './course-rows/map-drawing'
import { drawOddRows } from './course-rows/odd-rows'
import { drawSurroundings } from './course-rows/surroundings'

export type GeneratedCourse = { courseId: string; input: TraceInput; rows: CourseRows }

const center: Point = [8.9127, 49.1344]

export function generateCourse(seed = 1): GeneratedCourse {
  const map = mapDrawing(center)
  const holes = drawGolf(map, diceOf(seed))
  drawSurroundings(map, diceOf(seed + 1))
  drawOddRows(map)
  const dice = diceOf(seed + 2)
  const courseId = dice.uuid()
  return {
    courseId,
    input: inputOf(map, dice.uuid(), holes),
    rows: {
      revision: seed,
      map: Object.fromEntries(
        Object.entries(map.tables).map(([table, elements]) => [table, { elements }]),
      ),
      golf: golfShapes(map, dice),
      parkingTiers: parkingTiers(map),
      rocks: rocks(map, dice),
      treeTiles: treeTiles(map, dice),
      treeStores: [],
    },
  }
}

function inputOf(map: MapDrawing, directoryId: string, holes: DrawnHole[]): TraceInput {
  return {
    center,
    canvasSize: 2000,
    outerCanvasSize: 5000,
    outputCrs: null,
    osmShiftMeters: { x: 1.4, y: -0.8 },
    partSources: {},
    directoryId,
    holeRoutings: holes.map(({ number, par, handicap, line }) => ({
      id: `hole-${number}`,
      number,
      par,
      handicap,
      line: line.map(map.lonLat),
    })),
    minMaxInner: null,
    rawHeightmapUrl: null,
    holes: holes.map(({ number, par, handicap }) => ({ number, par, handicapIndex: handicap })),
    holeElementMoves: [],
    frozenHoles: [],
    nativeGround: 'parkland',
  }
}

/** The map's own golf shapes as the course keeps them, and ground that was drawn for it. */
function golfShapes(map: MapDrawing, dice: Dice): GolfShape[] {
  const drawn = (kind: string, points: Point[], inner: Point[][] = []): GolfShape => ({
    id: dice.uuid(),
    kind,
    origin: 'player',
    rings: [
      { role: 'outer', points: closedLonLat(map, points) },
      ...inner.map(ring => ({ role: 'inner' as const, points: closedLonLat(map, ring) })),
    ],
  })
  // The odd rows are left to those who read the map itself.
  const mapped = readGolfElements(map.tables.golf.filter(({ id }) => Number(id) < 900_000_000))
  const whole = box([0, 0], courseHalfWidthM * 2 - 20, courseHalfHeightM * 2 - 20)
  return [
    ...mapped.map(shape => ({
      ...shape,
      id: dice.uuid(),
      ...(shape.kind === 'green' && { measured: 'lidar' }),
    })),
    drawn('deepRough', whole, [blob(dice, [0, 0], 300, 200)]),
    ...[-500, 0, 500].map(x => drawn('pineStraw', blob(dice, [x + 125, 500], 60, 180))),
  ]
}

const closedLonLat = (map: MapDrawing, ring: Point[]): Point[] =>
  [...ring, ring[0]!].map(map.lonLat)

function parkingTiers(map: MapDrawing): ParkingTierRow[] {
  return [
    { id: '40900001', ring: closedLonLat(map, box([-790, -860], 68, 43)) },
    { id: '40900002', ring: closedLonLat(map, box([-750, -860], 8, 20)), ramp: true },
  ]
}

function rocks(map: MapDrawing, dice: Dice): RockRow[] {
  return Array.from({ length: 80 }, (_, index) => {
    const place: Point = [dice.between(-900, 900), dice.between(-900, 900)]
    const [lon, lat] = map.lonLat(place)
    const diameterM = Math.round(dice.between(5, 30)) / 10
    return {
      lon,
      lat,
      diameterM,
      heightM: diameterM / 2,
      yawDeg: Math.round(dice.between(0, 359)),
      source: 'lidar',
      kind: 'boulder',
      ...(index % 10 === 0 && { kind: 'slab', lengthM: diameterM * 2 }),
    }
  })
}

/** Trees that the ground survey found between the holes. */
function treeTiles(map: MapDrawing, dice: Dice): TreeTileText[] {
  const tiles = new Map<string, { tile: TreeTileKey; trees: TreeRecord[] }>()
  for (let tree = 0; tree < 8000; tree++) {
    const corridor = Math.round(dice.between(-3.4, 3.4)) * 250
    const place: Point = [corridor + dice.between(-32, 32), dice.between(-950, 950)]
    const [lon, lat] = map.lonLat(place)
    const heightM = dice.between(4, 24)
    const { tile, packed } = packTree({
      lon,
      lat,
      heightM,
      crownM: heightM * dice.between(0.3, 0.6),
      group: null,
      leafType: dice.pick(['broadleaved', 'needleleaved', null]),
      leafCycle: null,
      taxon: null,
      species: null,
      source: 'lidar',
      edited: false,
      removed: false,
      sizeFromCanopy: false,
      broadleafForm: false,
      osm: null,
    })
    const key = treeTileKey(tile)
    const found = tiles.get(key)
    if (found) found.trees.push(packed)
    else tiles.set(key, { tile, trees: [packed] })
  }
  return [...tiles.values()].map(({ tile, trees }) => ({
    tileY: tile.y,
    tileX: tile.x,
    trees: Buffer.from(encodeTreeTile(trees).bytes).toString('base64'),
    osmIds: [],
    taxa: [],
  }))
}
