/** Eighteen holes in three rows, played to and fro, with a stream between the first two. */
import type { Line, Point, Ring } from '../../course/sources/point'
import { blob, box, crossingOf, type Dice, type MapDrawing, towards } from './map-drawing'

export type DrawnHole = { number: number; par: number; handicap: number; line: Line }

const pars = [4, 5, 3, 4, 4, 3, 5, 4, 4, 4, 3, 5, 4, 4, 4, 3, 4, 5]
const handicaps = [7, 3, 17, 11, 1, 15, 5, 13, 9, 8, 16, 4, 12, 2, 10, 18, 14, 6]
const lengths = new Map([
  [3, 160],
  [4, 370],
  [5, 490],
])

const holesPerRow = 6
const rowGapM = 610
const columnGapM = 250

export const courseHalfWidthM = 850
export const courseHalfHeightM = 960

const teeColours = ['Red', 'White', 'Blue', 'Black']

export function drawGolf(map: MapDrawing, dice: Dice): DrawnHole[] {
  const holes = pars.map((par, index) => holeOf(index, par, dice))
  const stream: Line = Array.from({ length: 46 }, (_, i) => [
    -900 + i * 40,
    -305 + 14 * Math.sin(i / 3),
  ])
  map.line('water', { waterway: 'stream', name: 'Mill Brook', 'teskgolf:kind': 'stream' }, stream)
  for (const [index, hole] of holes.entries()) {
    drawHole(map, dice, hole)
    const next = holes[index + 1]
    if (next) drawCartPath(map, hole, next, stream)
  }
  drawLakes(map, dice)
  drawClubhouse(map, dice)
  const [halfWidth, halfHeight] = [courseHalfWidthM, courseHalfHeightM]
  const boundary = box([0, 0], halfWidth * 2, halfHeight * 2)
  map.area('golf', { leisure: 'golf_course', name: 'Seven Oaks' }, boundary)
  return holes
}

function holeOf(index: number, par: number, dice: Dice): DrawnHole {
  const row = Math.floor(index / holesPerRow)
  const step = index % holesPerRow
  const column = row % 2 === 0 ? step : holesPerRow - 1 - step
  const x = (column - (holesPerRow - 1) / 2) * columnGapM
  const y = (row - 1) * rowGapM
  const south = index % 2 === 0 ? 1 : -1
  const half = (lengths.get(par)! / 2) * dice.between(0.92, 1.04)
  const tee: Point = [x + dice.between(-10, 10), y - south * half]
  const green: Point = [x + dice.between(-15, 15), y + south * half]
  const bend: Point = [x + dice.between(-30, 30), y + south * half * 0.2]
  return {
    number: index + 1,
    par,
    handicap: handicaps[index]!,
    line: par === 3 ? [tee, green] : [tee, bend, green],
  }
}

function drawHole(map: MapDrawing, dice: Dice, { number, par, handicap, line }: DrawnHole) {
  const tee = line[0]!
  const green = line.at(-1)!
  const ref = String(number)
  map.line('golf', { golf: 'hole', ref, par: String(par), handicap: String(handicap) }, line)
  for (const [index, colour] of teeColours.entries()) {
    const place = towards(tee, line[1]!, (teeColours.length - 1 - index) * 18)
    map.area('golf', { golf: 'tee', ref, tee: colour }, box(place, 9, 12, dice.between(-0.1, 0.1)))
  }
  const greenSize = dice.between(24, 34)
  map.area('golf', { golf: 'green', ref }, blob(dice, green, greenSize, greenSize, 30))
  map.node('golf', { golf: 'pin', ref }, [green[0] + dice.between(-5, 5), green[1]])
  for (let side = dice.pick([1, 2, 3]); side > 0; side--) {
    const angle = side * 2 + dice.between(-0.5, 0.5)
    const away = greenSize * 0.62 + 9
    const place: Point = [green[0] + Math.cos(angle) * away, green[1] + Math.sin(angle) * away]
    map.area('golf', { golf: 'bunker' }, blob(dice, place, dice.between(9, 14), 8, 16))
  }
  map.area('golf', { golf: 'rough' }, bandAlong(dice, line, 0.05, 1, 46))
  if (par === 3) return
  const fairway = bandAlong(dice, line, 0.3, 0.93, 17)
  const middle = line[1]!
  if (number % 6 === 0) {
    // An island of rough in the fairway.
    const island = blob(dice, middle, 9, 9, 10)
    map.relation('golf', { golf: 'fairway' }, [fairway], [island])
  } else {
    map.area('golf', { golf: 'fairway' }, fairway)
  }
  map.area('golf', { golf: 'bunker' }, blob(dice, [middle[0] + 27, middle[1]], 12, 18, 18))
}

/** An uneven band around a part of the hole line, which runs mostly north or south. */
function bandAlong(dice: Dice, line: Line, from: number, to: number, halfWidth: number): Ring {
  const steps = 16
  const left: Line = []
  const right: Line = []
  const [startY, endY] = [line[0]![1], line.at(-1)![1]]
  for (let step = 0; step <= steps; step++) {
    const y = startY + (endY - startY) * (from + ((to - from) * step) / steps)
    const after = line.findIndex((point, i) => i > 0 && (point[1] - y) * (endY - startY) >= 0)
    const [[x1, y1], [x2, y2]] = [line[after - 1]!, line[after]!]
    const x = x1 + ((x2 - x1) * (y - y1)) / (y2 - y1)
    const taper = Math.sin((Math.PI * (step + 1)) / (steps + 2)) ** 0.4
    left.push([x - halfWidth * taper * dice.between(0.85, 1.1), y])
    right.push([x + halfWidth * taper * dice.between(0.85, 1.1), y])
  }
  return [...left, ...right.reverse()]
}

function drawCartPath(map: MapDrawing, hole: DrawnHole, next: DrawnHole, stream: Line) {
  const beside = ([x, y]: Point): Point => [x + 44, y]
  const path = [...hole.line.map(beside), towards(next.line[0]!, beside(next.line[0]!), 12)]
  const tags = { golf: 'cartpath', highway: 'service', surface: 'asphalt' }
  const crossing = crossingOf(path, stream)
  if (!crossing) {
    map.line('roads', tags, path)
    return
  }
  const ends = [path[crossing.after]!, path[crossing.after + 1]!].map(end =>
    map.lonLat(towards(crossing.point, end, 6)),
  )
  const spans = { 'teskgolf:bridges': `${ends.join()},wood`, 'teskgolf:bridgeKind': 'path_bridge' }
  map.line('roads', { ...tags, ...spans }, path)
}

function drawLakes(map: MapDrawing, dice: Dice) {
  for (let lake = 0; lake < 8; lake++) {
    const place: Point = [
      ((lake % 5) - 2) * columnGapM + dice.between(-8, 8),
      [-1, 0, 1][lake % 3]! * rowGapM + dice.between(-120, 120),
    ]
    const width = dice.between(45, 70)
    const shore = blob(dice, place, width, width * 2, 40)
    const tags = {
      natural: 'water',
      'teskgolf:hazard': dice.pick(['red', 'yellow']),
      'teskgolf:edge': dice.pick(['reeds', 'rocks', 'turf', 'wall']),
    }
    if (lake % 2 === 0) map.relation('water', tags, [shore], [blob(dice, place, 14, 20, 14)])
    else map.area('water', { ...tags, water: 'pond' }, shore)
    if (lake % 3 === 0) {
      map.area('golf', { golf: 'lateral_water_hazard', natural: 'water' }, shore)
    }
  }
}

function drawClubhouse(map: MapDrawing, dice: Dice) {
  const place: Point = [-790, -905]
  map.area('buildings', { building: 'yes', name: 'Seven Oaks Golf Club' }, box(place, 48, 22))
  map.area('buildings', { building: 'shed' }, box([-740, -900], 14, 9))
  map.area('landcover', { amenity: 'parking', surface: 'asphalt' }, box([-790, -860], 70, 45))
  map.area('golf', { golf: 'green', name: 'Putting green' }, blob(dice, [-735, -870], 30))
  map.area('golf', { golf: 'driving_range' }, box([800, 0], 70, 260))
}
