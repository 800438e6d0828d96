/** The town, the fields and the woods around the course, block by block, and the river. */
import { furnitureCatalog } from '../../course/catalogs/furniture'
import type { OsmTags } from '../../course/sources/osm-element'
import { libraryObjectTags } from '../../course/sources/placed-objects'
import type { Line, Point } from '../../course/sources/point'
import { courseHalfHeightM, courseHalfWidthM } from './golf'
import { blob, box, crossingOf, type Dice, type MapDrawing, towards } from './map-drawing'

export const houseCount = 3000

const blockWidthM = 200
const blockHeightM = 140
const housesPerRow = 6

const river: Line = Array.from({ length: 151 }, (_, i) => {
  const y = -3000 + i * 40
  return [riverX(y), y]
})

function riverX(y: number): number {
  return -1500 + 110 * Math.sin(y / 420)
}

export function drawSurroundings(map: MapDrawing, dice: Dice) {
  drawRiver(map, dice)
  let housesLeft = houseCount
  for (let row = -17; row <= 17; row++) {
    for (let column = -12; column <= 12; column++) {
      const middle: Point = [column * blockWidthM, row * blockHeightM]
      if (isCourse(middle)) {
        drawCourseTrees(map, dice, middle)
        continue
      }
      const isRiverside = Math.abs(middle[0] - riverX(middle[1])) < blockWidthM * 0.7
      const density = Math.sin(middle[0] / 700) + Math.cos(middle[1] / 600 + 1)
      drawStreets(map, middle, density > -0.5)
      if (isRiverside) drawField(map, dice, middle, 'natural', 'wetland')
      else if (density > -0.5 && housesLeft > 0)
        housesLeft -= drawTown(map, dice, middle, housesLeft)
      else if (dice.chance(0.45)) drawWood(map, dice, middle)
      else drawField(map, dice, middle, 'landuse', dice.pick(['farmland', 'meadow', 'orchard']))
    }
  }
  drawLongLines(map)
}

const isCourse = ([x, y]: Point) =>
  Math.abs(x) < courseHalfWidthM + blockWidthM / 2 &&
  Math.abs(y) < courseHalfHeightM + blockHeightM / 2

function drawRiver(map: MapDrawing, dice: Dice) {
  const widths = river.map(() => (dice.chance(0.1) ? '' : dice.between(14, 22).toFixed(1)))
  map.line(
    'water',
    { waterway: 'river', name: 'Alder', 'teskgolf:widths': widths.join(';') },
    river,
  )
  const bank = river.slice(60, 90).map(([x, y]): Point => [x - 15, y])
  const farBank = bank.map(([x, y]): Point => [x + 30, y]).reverse()
  map.area('water', { natural: 'water', water: 'river' }, [...bank, ...farBank])
  for (let pond = 0; pond < 30; pond++) {
    const place: Point = [dice.between(1100, 2400), dice.between(-2400, 2400)]
    map.area('water', { natural: 'water', water: 'pond' }, blob(dice, place, dice.between(15, 60)))
  }
}

function drawStreets(map: MapDrawing, [x, y]: Point, isTown: boolean) {
  const [west, north] = [x - blockWidthM / 2, y - blockHeightM / 2]
  const corner: Point = [west, north]
  const highway = isTown ? 'residential' : 'track'
  const across: Line = [corner, [x, north + 3], [west + blockWidthM, north]]
  const crossing = crossingOf(across, river)
  if (!crossing) {
    map.line('roads', { highway }, across)
  } else {
    const [start, end] = [across[0]!, across.at(-1)!]
    const [from, to] = [towards(crossing.point, start, 20), towards(crossing.point, end, 20)]
    const deck = { 'teskgolf:deck': '101;101.2;101.4;101.5;101.5;101.4;101.2;101;101' }
    map.line('roads', { highway: 'tertiary' }, [start, from])
    map.line('roads', { highway: 'tertiary', bridge: 'yes', layer: '1', ...deck }, [from, to])
    map.line('roads', { highway: 'tertiary' }, [to, end])
  }
  map.line('roads', { highway }, [corner, [west, north + blockHeightM]])
  if (!isTown) return
  const footway: Line = [
    [west + 3, north + 6],
    [west + blockWidthM - 3, north + 6],
  ]
  map.line('roads', { highway: 'footway', surface: 'paving_stones' }, footway)
  map.node('landmarks', { highway: 'crossing' }, corner)
  for (let lamp = 0; lamp < 3; lamp++) {
    map.node('landmarks', { highway: 'street_lamp' }, [west + 30 + lamp * 65, north + 5])
  }
}

const yardBarriers: OsmTags[] = [{ barrier: 'hedge' }, { barrier: 'fence', fence_type: 'wood' }]
const houseKinds = ['yes', 'yes', 'house', 'detached', 'terrace', 'apartments', 'garage', 'retail']
const roofShapes = ['gabled', 'hipped', 'flat']

function drawTown(map: MapDrawing, dice: Dice, [x, y]: Point, mostHouses: number): number {
  map.area('landcover', { landuse: 'residential' }, box([x, y], blockWidthM - 6, blockHeightM - 6))
  const houses = Math.min(mostHouses, housesPerRow * 2)
  for (let house = 0; house < houses; house++) {
    const place: Point = [
      x - blockWidthM / 2 + 22 + (house % housesPerRow) * 31,
      y + (house < housesPerRow ? -34 : 34),
    ]
    drawHouse(map, dice, place)
    const yard: Line = [
      [place[0] + 15, y],
      [place[0] + 15, place[1] + Math.sign(place[1] - y) * 18],
    ]
    if (dice.chance(0.75)) {
      map.line('infrastructure', dice.pick(yardBarriers), yard)
    }
    for (let tree = dice.pick([1, 2, 3]); tree > 0; tree--) {
      drawTree(map, dice, [place[0] + dice.between(-13, 13), y + dice.between(-14, 14)])
    }
  }
  if (dice.chance(0.15)) {
    map.area('landcover', { leisure: 'pitch', sport: 'tennis' }, box([x, y], 24, 11))
  }
  return houses
}

function drawHouse(map: MapDrawing, dice: Dice, place: Point) {
  const [width, depth] = [dice.between(9, 15), dice.between(8, 12)]
  const footprint = box(place, width, depth, dice.between(-0.08, 0.08))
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
    map.relation('buildings', tags, [footprint], [box(place, width / 3, depth / 3)])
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

/** Along the corridors between the holes. */
function drawCourseTrees(map: MapDrawing, dice: Dice, [x, y]: Point) {
  for (let tree = 0; tree < 22; tree++) {
    const corridor = Math.round(x / 250) * 250
    drawTree(map, dice, [corridor + dice.between(-30, 30), y + dice.between(-70, 70)])
  }
  if (dice.chance(0.1)) {
    const bench = furnitureCatalog.find(({ ready }) => ready)!.type
    const placed = { objectType: bench, key: dice.uuid(), yawDeg: 45, scale: 1 }
    map.node('landmarks', libraryObjectTags(placed), [x, y]).id = dice.uuid()
  }
}

function drawWood(map: MapDrawing, dice: Dice, place: Point) {
  const wood = blob(dice, place, blockWidthM, blockHeightM, 36)
  if (dice.chance(0.3)) {
    map.relation('trees', { natural: 'wood' }, [wood], [blob(dice, place, 50, 40, 12)])
  } else {
    map.area('trees', { landuse: 'forest', 'teskgolf:tree_spacing_cm': '650' }, wood)
  }
  if (dice.chance(0.3)) map.line('trees', { natural: 'tree_row' }, wood.slice(0, 8))
}

function drawField(map: MapDrawing, dice: Dice, place: Point, key: string, value: string) {
  const field = box(place, blockWidthM - 8, blockHeightM - 8, dice.between(-0.03, 0.03))
  if (dice.chance(0.2)) {
    map.relation('landcover', { [key]: value }, [field], [blob(dice, place, 40, 40, 10)])
  } else {
    map.area('landcover', { [key]: value }, field)
  }
  if (dice.chance(0.5)) map.line('infrastructure', { barrier: 'fence' }, [...field, field[0]!])
}

/** They run on beyond the canvas, as the map's lines do. */
function drawLongLines(map: MapDrawing) {
  const power = Array.from({ length: 24 }, (_, i): Point => [-3400 + i * 300, 1300 + i * 20])
  map.line('infrastructure', { power: 'line', voltage: '110000' }, power)
  for (const tower of power) map.node('landmarks', { power: 'tower' }, tower)
  const railway: Line = [
    [-3500, -1420],
    [0, -1400],
    [3500, -1250],
  ]
  map.line('infrastructure', { railway: 'rail' }, railway)
  const mainRoad: Line = [
    [-3500, 1160],
    [0, 1130],
    [3500, 1180],
  ]
  map.line('roads', { highway: 'primary', ref: 'B 12' }, mainRoad)
  const waterTower = box([1900, -1700], 12, 12)
  map.area('landmarks', { man_made: 'water_tower', height: '38' }, waterTower)
  map.area('buildings', { building: 'yes', man_made: 'water_tower' }, waterTower)
}
