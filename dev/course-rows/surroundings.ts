/** The town, the fields and the woods around the course, with the river beside it. */
import { furnitureCatalog } from '../../course/catalogs/buildings/furniture'
import type { OsmTags } from '../../course/catalogs/osm-element'
import { ringBounds } from '../../course/geometry/canvas-geometry'
import type { Line, Point, Ring } from '../../course/geometry/point'
import { pointInRing } from '../../course/geometry/point-in-ring'
import {
  differencePolygons,
  type Polygon,
  unionPolygons,
} from '../../course/geometry/polygon-operations'
import { ringArea } from '../../course/geometry/ring-area'
import { libraryObjectTags } from '../../course/sources/map/placed-objects'
import { boundary, clubDrive, creek, river, riverBand, riverWidthAt } from './course-plan'
import { curveThrough, isNearLine, withSharedNodes } from './curves'
import { blob, box, type Dice, type MapDrawing } from './map-drawing'
import { drawRoad } from './roads'

const houseCount = 3000
const courseTreeCount = 2900

const blockWidthM = 200
const blockHeightM = 140
const housesPerRow = 6
const [lastColumn, lastRow] = [13, 18]

const mainRoad = curveThrough([
  [-3500, 1210],
  [-2300, 1120],
  [-1200, 1175],
  [0, 1130],
  [1100, 1215],
  [2200, 1140],
  [3500, 1180],
])
const railway = curveThrough([
  [-3500, -1480],
  [-1600, -1340],
  [0, -1400],
  [1700, -1290],
  [3500, -1350],
])

/** The land was parted into even blocks, and then the hills bent every street. */
const bent = ([x, y]: Point): Point => [
  x + 75 * Math.sin(y / 340) + 24 * Math.sin(x / 230 + y / 480),
  y + 62 * Math.sin(x / 410 + 1) + 18 * Math.cos(y / 250 + x / 600),
]

const turnAt = ([x, y]: Point) => {
  const [[x1, y1], [x2, y2]] = [bent([x - 5, y]), bent([x + 5, y])]
  return Math.atan2(y2 - y1, x2 - x1)
}

type LandUse = 'town' | 'wood' | 'field' | 'river' | 'course'
type Block = { middle: Point; ring: Ring; use: LandUse }

export function drawSurroundings(map: MapDrawing, dice: Dice, courseWoods: Polygon[]) {
  drawRiver(map)
  const blocks = blocksOf(dice)
  drawStreets(map, dice, blocks)
  drawLand(map, dice, [...blocks.values()])
  let housesLeft = houseCount
  for (const { middle, use } of blocks.values()) {
    if (use === 'town') housesLeft -= drawTown(map, dice, middle, housesLeft)
  }
  drawCourseTrees(map, dice, courseWoods)
  drawLongLines(map)
}

const blockKey = (column: number, row: number) => `${column},${row}`

function blocksOf(dice: Dice): Map<string, Block> {
  const blocks = new Map<string, Block>()
  for (let row = -lastRow; row < lastRow; row++) {
    for (let column = -lastColumn; column < lastColumn; column++) {
      const [west, north] = [column * blockWidthM, row * blockHeightM]
      const middle: Point = [west + blockWidthM / 2, north + blockHeightM / 2]
      const corners: Ring = [
        [west, north],
        [west + blockWidthM, north],
        [west + blockWidthM, north + blockHeightM],
        [west, north + blockHeightM],
      ]
      const ring = corners.flatMap((from, index) => edge(from, corners[(index + 1) % 4]!))
      blocks.set(blockKey(column, row), { middle, ring, use: landUseOf(dice, middle, ring) })
    }
  }
  return blocks
}

/** Four steps from one corner towards the next, the same nodes whichever way they are walked. */
function edge([x1, y1]: Point, [x2, y2]: Point): Line {
  return [0, 1, 2, 3].map(step => bent([x1 + ((x2 - x1) * step) / 4, y1 + ((y2 - y1) * step) / 4]))
}

function landUseOf(dice: Dice, middle: Point, ring: Ring): LandUse {
  const place = bent(middle)
  if (ring.every(corner => pointInRing(corner, boundary))) return 'course'
  if (isNearLine(place, river, blockWidthM * 0.65)) return 'river'
  // Two quarters and a village have grown along the main road and the railway.
  const [x, y] = place
  const density =
    1.5 * Math.exp(-((x / 900) ** 2 + ((y + 1500) / 560) ** 2)) +
    1.5 * Math.exp(-(((x - 1500) / 620) ** 2 + ((y - 500) / 1000) ** 2)) +
    1.2 * Math.exp(-(((x + 350) / 900) ** 2 + ((y - 1400) / 420) ** 2))
  if (density > 0.31) return 'town'
  return Math.sin(x / 420 + 2) + Math.cos(y / 380 + x / 900) + dice.between(-0.3, 0.3) > 0.35
    ? 'wood'
    : 'field'
}

function drawRiver(map: MapDrawing) {
  const widths = river.map(([, y]) => riverWidthAt(y).toFixed(1))
  const tags = { waterway: 'river', name: 'Alder', 'teskgolf:widths': widths.join(';') }
  map.line('water', tags, river)
  // Only a part of it has its banks on the map.
  map.area('water', { natural: 'water', water: 'river' }, riverBand(river.slice(60, 90)))
}

/** Streets run on for some blocks and end at the course, at the river or in a wood. */
function drawStreets(map: MapDrawing, dice: Dice, blocks: Map<string, Block>) {
  const landAt = (column: number, row: number) => blocks.get(blockKey(column, row))?.use
  const wayOf = (sides: (LandUse | undefined)[], isThrough: boolean) => {
    if (isThrough) return 'tertiary'
    if (sides.includes('town')) return dice.chance(0.9) ? 'residential' : undefined
    return sides.includes('field') && dice.chance(0.45) ? 'track' : undefined
  }
  const walk = (from: Point, to: Point, highway: string | undefined, street: Street) => {
    const line = [...edge(from, to), bent(to)]
    const isBlocked = line.some(
      place => pointInRing(place, boundary) || isNearLine(place, boundaryLine, 14),
    )
    const meetsRiver = line.some(place => isNearLine(place, river, 30))
    const fits = highway && !isBlocked && (highway === 'tertiary' || !meetsRiver)
    const goesOn = fits && highway === street.highway && street.blocks < 5
    if (!goesOn) finish(street)
    if (!fits) return
    street.highway = highway
    street.blocks++
    street.line.push(...(goesOn ? line.slice(1) : line))
  }
  const finish = (street: Street) => {
    if (street.line.length > 1) drawStreet(map, dice, street)
    Object.assign(street, { highway: undefined, blocks: 0, line: [] })
  }
  for (let row = -lastRow; row <= lastRow; row++) {
    const street: Street = { highway: undefined, blocks: 0, line: [] }
    for (let column = -lastColumn; column < lastColumn; column++) {
      const [x, y] = [column * blockWidthM, row * blockHeightM]
      const highway = wayOf([landAt(column, row - 1), landAt(column, row)], row % 9 === -2)
      walk([x, y], [x + blockWidthM, y], highway, street)
    }
    finish(street)
  }
  for (let column = -lastColumn; column <= lastColumn; column++) {
    const street: Street = { highway: undefined, blocks: 0, line: [] }
    for (let row = -lastRow; row < lastRow; row++) {
      const [x, y] = [column * blockWidthM, row * blockHeightM]
      const highway = wayOf([landAt(column - 1, row), landAt(column, row)], column % 8 === 5)
      walk([x, y], [x, y + blockHeightM], highway, street)
    }
    finish(street)
  }
}

const boundaryLine: Line = [...boundary, boundary[0]!]

type Street = { highway: string | undefined; blocks: number; line: Line }

function drawStreet(map: MapDrawing, dice: Dice, { highway, line }: Street) {
  drawRoad(map, { highway: highway!, ...(highway === 'track' && { tracktype: 'grade2' }) }, line)
  if (highway !== 'residential') return
  for (const [index, [x, y]] of line.entries()) {
    if (index % 4 === 0) map.node('landmarks', { highway: 'crossing' }, [x, y])
    else map.node('landmarks', { highway: 'street_lamp' }, [x + 5.5, y + 5.5])
  }
  if (!dice.chance(0.8)) return
  const footway = line.map(([x, y], index): Point => {
    const [[x1, y1], [x2, y2]] = [line[index - 1] ?? [x, y], line[index + 1] ?? [x, y]]
    const length = Math.hypot(x2 - x1, y2 - y1)
    return [x - ((y2 - y1) / length) * 6, y + ((x2 - x1) / length) * 6]
  })
  const tags = { highway: 'footway', footway: 'sidewalk', surface: 'paving_stones' }
  map.line('roads', tags, footway)
}

/** Neighbouring woods are one wood; fields end where the course or the river begins. */
function drawLand(map: MapDrawing, dice: Dice, blocks: Block[]) {
  const cutters: Polygon[] = [[boundary], [riverBand(river, 4)]]
  const land: { table: 'trees' | 'landcover'; tags: OsmTags; polygon: Polygon }[] = []
  const ringsOf = (use: LandUse) =>
    blocks.filter(block => block.use === use).map(({ ring }): Polygon => [ring])
  const clearings: Polygon[] = blocks
    .filter(({ use }) => use === 'wood' && dice.chance(0.12))
    .map(({ middle }) => [blob(dice, bent(middle), 90, 70, 18)])
  const woods = differencePolygons(unionPolygons(ringsOf('wood')), [...cutters, ...clearings])
  for (const polygon of woods) {
    const tags: OsmTags = dice.chance(0.5)
      ? { natural: 'wood' }
      : { landuse: 'forest', 'teskgolf:tree_spacing_cm': '650' }
    land.push({ table: 'trees', tags, polygon })
  }
  for (const polygon of clearings) {
    land.push({ table: 'landcover', tags: { landuse: 'meadow' }, polygon })
  }
  for (const { use, middle, ring } of blocks) {
    if (use === 'wood' || use === 'course') continue
    const place = bent(middle)
    const hasPond = use === 'field' && dice.chance(0.12) && !isNearLine(place, boundaryLine, 90)
    const pond = hasPond ? [blob(dice, place, dice.between(25, 70))] : undefined
    if (pond) land.push({ table: 'landcover', tags: { natural: 'wetland' }, polygon: pond })
    if (pond) map.area('water', { natural: 'water', water: 'pond' }, pond[0]!)
    const tags: OsmTags = {
      town: { landuse: 'residential' },
      river: { natural: 'wetland' },
      field: { landuse: dice.pick(['farmland', 'farmland', 'meadow', 'orchard']) },
    }[use]
    const isCut = [boundaryLine, river].some(line => isNearLine(place, line, blockWidthM))
    const cut = [...(isCut ? cutters : []), ...(pond ? [pond] : [])]
    for (const polygon of cut.length > 0 ? differencePolygons([[ring]], cut) : [[ring]]) {
      land.push({ table: 'landcover', tags, polygon })
    }
    if (use === 'field' && dice.chance(0.5) && !ring.some(corner => pointInRing(corner, boundary)))
      map.line('infrastructure', { barrier: 'fence' }, [...ring, ring[0]!])
  }
  const large = land.filter(({ polygon }) => ringArea(polygon[0]!) > 100)
  const shared = withSharedNodes(large.map(({ polygon }) => polygon))
  for (const [index, { table, tags }] of large.entries()) map.polygon(table, tags, shared[index]!)
}

const yardBarriers: OsmTags[] = [{ barrier: 'hedge' }, { barrier: 'fence', fence_type: 'wood' }]
const houseKinds = ['yes', 'yes', 'house', 'detached', 'terrace', 'apartments', 'garage', 'retail']
const roofShapes = ['gabled', 'hipped', 'flat']

const isFree = (place: Point) =>
  !pointInRing(place, boundary) &&
  !isNearLine(place, boundaryLine, 22) &&
  [mainRoad, railway, river, clubDrive, creek].every(line => !isNearLine(place, line, 20))

function drawTown(map: MapDrawing, dice: Dice, [x, y]: Point, mostHouses: number): number {
  let houses = 0
  for (let plot = 0; plot < housesPerRow * 2 && houses < mostHouses; plot++) {
    const place: Point = [
      x - blockWidthM / 2 + 24 + (plot % housesPerRow) * 30.5,
      y + (plot < housesPerRow ? -1 : 1) * (blockHeightM / 2 - 26 - dice.between(0, 5)),
    ]
    if (!isFree(bent(place))) continue
    houses++
    drawHouse(map, dice, bent(place), turnAt(place) + dice.between(-0.06, 0.06))
    const yard: Line = [
      [place[0] + 15, y],
      [place[0] + 15, place[1] + Math.sign(place[1] - y) * 10],
    ]
    if (dice.chance(0.75)) map.line('infrastructure', dice.pick(yardBarriers), yard.map(bent))
    for (let tree = dice.pick([1, 2, 3]); tree > 0; tree--) {
      drawTree(map, dice, bent([place[0] + dice.between(-13, 13), y + dice.between(-14, 14)]))
    }
  }
  if (houses > 0 && dice.chance(0.15)) {
    const pitch = box(bent([x, y]), 24, 11, turnAt([x, y]))
    map.area('landcover', { leisure: 'pitch', sport: 'tennis' }, pitch)
  }
  return houses
}

function drawHouse(map: MapDrawing, dice: Dice, place: Point, turn: number) {
  const [width, depth] = [dice.between(9, 15), dice.between(8, 12)]
  const footprint = box(place, width, depth, turn)
  const building = dice.pick(houseKinds)
  const levels = building === 'apartments' ? 5 : dice.pick([1, 2, 2, 3])
  const tags: Record<string, string> = { building, 'building:levels': String(levels) }
  if (dice.chance(0.4)) tags['roof:shape'] = dice.pick(roofShapes)
  if (dice.chance(0.2)) tags.height = `${(levels * 3.2).toFixed(1)} m`
  if (dice.chance(0.1)) {
    const record = { id: dice.uuid(), measured: ['height', 'roof:shape'] }
    tags['teskgolf:building'] = JSON.stringify(record)
    const roof = footprint.map(corner => [...map.lonLat(corner), levels * 3])
    tags['teskgolf:roof_faces'] = JSON.stringify([roof])
  }
  if (dice.chance(0.02)) {
    map.relation('buildings', tags, [footprint], [box(place, width / 3, depth / 3, turn)])
  } else {
    map.area('buildings', tags, footprint)
  }
}

const treeKinds: OsmTags[] = [
  { leaf_type: 'broadleaved', genus: 'Quercus' },
  { leaf_type: 'broadleaved', species: 'Betula pendula' },
  { leaf_type: 'needleleaved', genus: 'Pinus' },
  {},
]

function drawTree(map: MapDrawing, dice: Dice, place: Point) {
  const tags: Record<string, string> = { natural: 'tree', ...dice.pick(treeKinds) }
  if (dice.chance(0.3)) tags.height = dice.between(4, 22).toFixed(0)
  map.node('trees', tags, place)
}

/** Between the holes, and a bench at some of them. */
function drawCourseTrees(map: MapDrawing, dice: Dice, woods: Polygon[]) {
  const bench = furnitureCatalog.find(({ ready }) => ready)!.type
  for (const [index, place] of placesIn(dice, woods, courseTreeCount).entries()) {
    if (index % 200 > 0) {
      drawTree(map, dice, place)
      continue
    }
    const placed = { objectType: bench, key: dice.uuid(), yawDeg: 45, scale: 1 }
    map.node('landmarks', libraryObjectTags(placed), place).id = dice.uuid()
  }
  for (const wood of woods) map.polygon('trees', { natural: 'wood' }, wood)
  const avenue = clubDrive.map(([x, y]): Point => [x + 8, y])
  map.line('trees', { natural: 'tree_row' }, avenue)
}

/** Places spread over the polygons, larger ones holding more. */
export function placesIn(dice: Dice, polygons: Polygon[], count: number): Point[] {
  const total = polygons.reduce((sum, [outer]) => sum + ringArea(outer!), 0)
  return polygons.flatMap(rings => {
    const { minX, minY, maxX, maxY } = ringBounds(rings[0]!)
    const places: Point[] = []
    const wanted = Math.round((count * ringArea(rings[0]!)) / total)
    for (let tries = 0; tries < wanted * 20 && places.length < wanted; tries++) {
      const place: Point = [dice.between(minX, maxX), dice.between(minY, maxY)]
      // Inside the outer ring and none of the holes.
      if (rings.every((ring, index) => pointInRing(place, ring) === (index === 0))) {
        places.push(place)
      }
    }
    return places
  })
}

/** They run on beyond the canvas, as the map's lines do. */
function drawLongLines(map: MapDrawing) {
  const power = Array.from({ length: 24 }, (_, i): Point => [-3400 + i * 300, 1300 + i * 20])
  map.line('infrastructure', { power: 'line', voltage: '110000' }, power)
  for (const tower of power) map.node('landmarks', { power: 'tower' }, tower)
  map.line('infrastructure', { railway: 'rail' }, railway)
  drawRoad(map, { highway: 'primary', ref: 'B 12' }, mainRoad)
  drawRoad(map, { highway: 'service', name: 'Club Drive' }, clubDrive)
  const waterTower = box([1900, -1700], 12, 12)
  map.area('landmarks', { man_made: 'water_tower', height: '38' }, waterTower)
  map.area('buildings', { building: 'yes', man_made: 'water_tower' }, waterTower)
}
