/**
 * The stored rows of a course that does not exist: eighteen holes and five kilometres of town,
 * woods and fields around them, some 20,000 map elements, odd ones among them. The same seed
 * gives the same course.
 */
import { closeRing } from '../course/geometry/canvas-geometry'
import type { Point, Ring } from '../course/geometry/point'
import type { Polygon } from '../course/geometry/polygon-operations'
import type { GolfShape } from '../course/sources/golf/golf-shape'
import { readGolfElements } from '../course/sources/golf/read-golf-elements'
import { unknownTree } from '../course/sources/map/osm-tree'
import type {
  CourseRows,
  ParkingTierRow,
  RockRow,
  TraceInput,
  TreeTileText,
} from '../course/sources/trace/trace-input'
import { packTree } from '../course/sources/trees/placed-tree'
import { encodeTreeTile, type TreeRecord } from '../course/sources/trees/tree-tile-codec'
import { type TreeTileKey, treeTileKey } from '../course/sources/trees/tree-tile-grid'
import { carPark, type PlannedHole } from './course-rows/course-plan'
import { type CourseGround, type DrawnGolf, drawGolf } from './course-rows/golf'
import { box, type Dice, diceOf, type MapDrawing, mapDrawing } from './course-rows/map-drawing'
import { drawOddRows } from './course-rows/odd-rows'
import { drawSurroundings, placesIn } from './course-rows/surroundings'

export type GeneratedCourse = { courseId: string; input: TraceInput; rows: CourseRows }

/**
 * Longitude first, then latitude.
 */
const center: Point = [8.9127, 49.1344]

/**
 * Golf is drawn first because the surroundings need its woods, and the tables are read only after
 * the odd rows are in. The three dice have their own seeds, so a further throw while drawing the
 * golf does not by itself shift the throws for the surroundings or the rows.
 */
export function generateCourse(seed = 1): GeneratedCourse {
  const map = mapDrawing(center)
  const golf = drawGolf(map, diceOf(seed))
  drawSurroundings(map, diceOf(seed + 1), golf.woods)
  drawOddRows(map)
  const dice = diceOf(seed + 2)
  const courseId = dice.uuid()
  // One set of dice serves the directory id, golf shapes, rocks and trees in the order written
  // here. Moving a property that throws, or adding a throw, changes what comes after it for the
  // same seed.
  return {
    courseId,
    input: inputOf(map, dice.uuid(), golf.holes),
    rows: {
      revision: seed,
      map: Object.fromEntries(
        Object.entries(map.tables).map(([table, elements]) => [table, { elements }]),
      ),
      golf: golfShapes(map, dice, golf),
      parkingTiers: parkingTiers(map),
      rocks: rocks(map, dice),
      treeTiles: treeTiles(map, dice, golf.woods),
      treeStores: [],
    },
  }
}

/**
 * The holes are passed twice: as routings with their lines turned into longitude and latitude, and
 * as a plain list in which the handicap is called handicapIndex.
 */
function inputOf(map: MapDrawing, directoryId: string, holes: PlannedHole[]): TraceInput {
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
function golfShapes(map: MapDrawing, dice: Dice, { ground, surveyed }: DrawnGolf): GolfShape[] {
  // The first ring of a polygon is its outline and the rest are holes in it. Pine straw alone is
  // marked as made by a player.
  const drawn = (kind: keyof CourseGround, [outer, ...holes]: Polygon): GolfShape => ({
    id: dice.uuid(),
    kind,
    origin: kind === 'pineStraw' ? 'player' : 'generated',
    rings: [
      { role: 'outer', points: closedLonLat(map, outer!) },
      ...holes.map(ring => ({ role: 'inner' as const, points: closedLonLat(map, ring) })),
    ],
  })
  // The odd rows are left to those who read the map itself.
  const mapped = map.tables.golf.filter(({ id }) => Number(id) < 900_000_000)
  // Elements are read one at a time so that the shapes can be tied to their element's id, which
  // decides whether they count as measured by lidar. The id from the reader is then replaced by
  // one from the dice.
  return [
    ...mapped.flatMap(element =>
      readGolfElements([element]).map(shape => ({
        ...shape,
        id: dice.uuid(),
        ...(surveyed.has(element.id) && { measured: 'lidar' }),
      })),
    ),
    ...(Object.keys(ground) as (keyof CourseGround)[]).flatMap(kind =>
      ground[kind].map(polygon => drawn(kind, polygon)),
    ),
  ]
}

const closedLonLat = (map: MapDrawing, ring: Ring): Ring => closeRing(ring).map(map.lonLat)

function parkingTiers(map: MapDrawing): ParkingTierRow[] {
  const [x, y] = carPark
  // Both rings are fixed by the plan and take no throw; the ramp's place is [15, 600], 30 along x
  // from that of the car park.
  return [
    { id: '40900001', ring: closedLonLat(map, box(carPark, 68, 43)) },
    { id: '40900002', ring: closedLonLat(map, box([x + 30, y], 8, 20)), ramp: true },
  ]
}

function rocks(map: MapDrawing, dice: Dice): RockRow[] {
  return Array.from({ length: 80 }, (_, index) => {
    const place: Point = [dice.between(-900, 900), dice.between(-900, 900)]
    const [lon, lat] = map.lonLat(place)
    // Rounding before the division gives whole tenths: a throw of 17.4 becomes 1.7 m, and the
    // height is half of that.
    const diameterM = Math.round(dice.between(5, 30)) / 10
    // Every tenth rock, 8 of the 80, is a slab. Its spread comes last so that its kind replaces
    // boulder, and only slabs have a length.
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
function treeTiles(map: MapDrawing, dice: Dice, woods: Polygon[]): TreeTileText[] {
  const tiles = new Map<string, { tile: TreeTileKey; trees: TreeRecord[] }>()
  for (const place of placesIn(dice, woods, 8000)) {
    const [lon, lat] = map.lonLat(place)
    const heightM = dice.between(4, 24)
    const { tile, packed } = packTree({
      ...unknownTree,
      lon,
      lat,
      heightM,
      crownM: heightM * dice.between(0.3, 0.6),
      leafType: dice.pick(['broadleaved', 'needleleaved', null]),
      source: 'lidar',
    })
    // A Map compares object keys by identity, so two equal tiles would not meet; the text key
    // brings their trees together.
    const key = treeTileKey(tile)
    const found = tiles.get(key)
    if (found) found.trees.push(packed)
    else tiles.set(key, { tile, trees: [packed] })
  }
  // The bytes become base64 text so that the rows survive JSON. The ids and taxa are empty because
  // these trees come from lidar, and the decoder demands exactly one id for each OSM tree. Tiles
  // stay in the order in which their first tree was placed.
  return [...tiles.values()].map(({ tile, trees }) => ({
    tileY: tile.y,
    tileX: tile.x,
    trees: Buffer.from(encodeTreeTile(trees).bytes).toString('base64'),
    osmIds: [],
    taxa: [],
  }))
}
