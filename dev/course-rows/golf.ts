/** The surfaces of eighteen holes, each meeting its neighbours as a careful mapper draws them. */

import { lineLength, partOfLine } from '../../course/geometry/line-distance'
import type { Line, Point, Ring } from '../../course/geometry/point'
import { pointInRing } from '../../course/geometry/point-in-ring'
import {
  differencePolygons,
  intersectPolygons,
  type Polygon,
  unionPolygons,
} from '../../course/geometry/polygon-operations'
import { ringArea } from '../../course/geometry/ring-area'
import {
  boundary,
  carPark,
  clubhouse,
  creek,
  type Lake,
  type PlannedHole,
  plannedHoles,
  plannedLakes,
  practiceRange,
} from './course-plan'
import { bandAlong, beside, curveThrough, lineBeside, placeOn, withSharedNodes } from './curves'
import { blob, box, type Dice, type MapDrawing, towards } from './map-drawing'
import { drawPath } from './roads'

/** Ground that was drawn for the course and is not on the map. */
export type CourseGround = {
  semiRough: Polygon[]
  rough: Polygon[]
  deepRough: Polygon[]
  pineStraw: Polygon[]
}

/**
 * The result keeps the planned holes beside what was drawn, so later steps can build on the same
 * lines. `surveyed` holds the ids that the map gave out, not the elements themselves.
 */
export type DrawnGolf = {
  holes: PlannedHole[]
  ground: CourseGround
  woods: Polygon[]
  /** Elements that were measured on the ground. */
  surveyed: Set<unknown>
}

type Surface = keyof CourseGround | 'map'
/**
 * A surface waits in this form until all surfaces are known, because shared nodes can only be
 * added once every neighbour exists.
 */
type Shape = {
  to: Surface
  tags: Record<string, string>
  polygon: Polygon
  isSurveyed?: boolean
}

/**
 * Ordered from the back tee to the forward one. The index also picks the distance in `holeShapes`,
 * so both lists must keep the same order and length.
 */
const teeColours = ['Black', 'Blue', 'White', 'Red']

/**
 * Collects all surfaces first, gives them shared nodes together, and only then writes them to the
 * map or to the ground. Holes are planned before lakes, the same order as in `groundHeights`, so a
 * fresh dice of the same seed gives both the same course. An added or moved throw changes
 * everything thrown after it.
 */
export function drawGolf(map: MapDrawing, dice: Dice): DrawnGolf {
  const holes = plannedHoles(dice)
  const lakes = plannedLakes(dice)
  // Islands become holes of the water polygon, so subtracting the waters leaves the islands
  // standing.
  const waters = lakes.map(({ shore, islands }): Polygon => [shore, ...islands])
  const shapes: Shape[] = []
  const corridors: Polygon[] = []
  for (const hole of holes) {
    const line = curveThrough(hole.line)
    // The half width swings between 32 and 40 m, and the hole number shifts the wave so that the
    // corridors differ.
    const corridor = bandAlong(line, along => 36 + 4 * Math.sin(along / 45 + hole.number))
    // Where two holes run side by side, their roughs meet.
    const rough = differencePolygons([[corridor]], [...corridors, ...waters])
    shapes.push(...pieces(rough, 300, 'map', { golf: 'rough' }))
    // Added only after the difference above, or the hole would cut away its own rough. Where
    // corridors overlap, the earlier hole keeps the land.
    corridors.push([corridor])
    shapes.push(...holeShapes(dice, hole, line, waters))
  }
  const clubLand: Ring = blob(dice, [90, 590], 620, 230)
  // At 44 to 54 m to each side these bands are wider than any corridor, so rough ground continues
  // past the mapped rough.
  const wider = holes.map(
    ({ line }): Polygon => [bandAlong(curveThrough(line), along => 49 + 5 * Math.sin(along / 60))],
  )
  const mown = intersectPolygons(unionPolygons([...wider, [clubLand]]), [[boundary]])
  shapes.push(...pieces(mown, 100, 'rough'))
  // Mown and wild ground split the land inside the boundary between them without overlap.
  const wild = differencePolygons([[boundary]], mown)
  shapes.push(...pieces(wild, 100, 'deepRough'))
  const woods = differencePolygons(wild, waters).filter(([outer]) => ringArea(outer!) > 1500)
  // Takes the second wood and every third one after it: indexes 1, 4, 7 and so on.
  const pines = woods.filter((_, index) => index % 3 === 1)
  // Each clearing is centred on a node of the wood's own outline, so it bites into the edge
  // instead of opening a hole in the middle.
  const clearings = pines.map(([outer]): Polygon => [blob(dice, outer![0]!, 60, 50)])
  shapes.push(...pieces(differencePolygons(pines, clearings), 200, 'pineStraw'))

  const waterShapes = lakes.map(({ tags }, index) => ({ tags, polygon: waters[index]! }))
  // Waters go in last, and `withSharedNodes` keeps the order. Index i below is therefore still
  // shape i, and everything from `shapes.length` on is a lake.
  const shared = withSharedNodes([...shapes, ...waterShapes].map(({ polygon }) => polygon))
  const ground: CourseGround = { semiRough: [], rough: [], deepRough: [], pineStraw: [] }
  const surveyed = new Set<unknown>()
  for (const [index, { to, tags, isSurveyed }] of shapes.entries()) {
    const polygon = shared[index]!
    if (to !== 'map') {
      ground[to].push(polygon)
      continue
    }
    const { id } = map.polygon('golf', tags, polygon)
    if (isSurveyed) surveyed.add(id)
  }
  drawWaters(map, lakes, shared.slice(shapes.length))
  for (const hole of holes) drawHoleLine(map, dice, hole)
  drawCartPaths(map, holes)
  drawClubhouse(map, dice)
  map.area('golf', { leisure: 'golf_course', name: 'Great Heath' }, boundary)
  return { holes, ground, woods, surveyed }
}

/**
 * Drops scraps that the polygon operations leave behind. Outlines below the smallest area go
 * entirely, and holes of 20 square metres or less are filled, so a 15 square metre gap becomes
 * part of the surface.
 */
function pieces(
  polygons: Polygon[],
  smallestArea: number,
  to: Surface,
  tags: Record<string, string> = {},
): Shape[] {
  return polygons
    .filter(([outer]) => ringArea(outer!) >= smallestArea)
    .map(([outer, ...holes]) => {
      const kept = holes.filter(hole => ringArea(hole) > 20)
      return { to, tags, polygon: [outer!, ...kept] }
    })
}

function holeShapes(
  dice: Dice,
  { number, par, pathM }: PlannedHole,
  line: Line,
  waters: Polygon[],
): Shape[] {
  const ref = String(number)
  const middle = line.at(-1)!
  // Only the outer shore is tested, so a green on an island counts as inside the lake.
  const isIsland = waters.some(([shore]) => pointInRing(middle, shore!))
  const length = lineLength(line)

  const size = isIsland ? 25 : dice.between(25, 34)
  const green = blob(dice, middle, size, size * dice.between(0.85, 1.15), 30)
  // Made from the green's own nodes, so the fringe keeps the same width of 1.8 m in the direction
  // away from the middle.
  const fringe = grown(green, middle, 1.8)
  const greenBunkers = isIsland
    ? []
    : Array.from({ length: dice.pick([2, 3, 4]) }, (_, index) => {
        const { heading } = placeOn(line, length)
        // Radians from the direction of play: 0 lies straight behind the green, positive values to
        // the right. The four base angles are far enough apart to keep their order around the
        // green after the throw of 0.2 either way.
        const side = [1.2, -1.3, 2.4, -0.35][index]! + dice.between(-0.2, 0.2)
        const angle = Math.atan2(heading[1], heading[0]) + side
        const edge = reachOf(green, middle, angle)
        const depth = dice.between(8, 12)
        // The centre moves out with the bunker's size: a depth of 10 puts it 1.2 + 6.2 = 7.4 m
        // beyond the green's edge.
        const place: Point = [
          middle[0] + Math.cos(angle) * (edge + 1.2 + depth * 0.62),
          middle[1] + Math.sin(angle) * (edge + 1.2 + depth * 0.62),
        ]
        return blob(dice, place, depth, depth * dice.between(0.9, 1.3), 16)
      })
  const tees = teeColours.map((colour, index) => {
    // On a par 3 the tees stand at 0, 13, 26 and 39 m. On longer holes the forward tee scales with
    // the hole: 80 m on one of 400 m.
    const along = par === 3 ? index * 13 : [0, 17, 36, length * 0.2][index]!
    const { at, heading } = placeOn(line, along)
    const turn = Math.atan2(heading[1], heading[0])
    const ring = box(beside(at, heading, dice.between(-2, 2)), 11, 8, turn)
    return { ring, tags: { golf: 'tee', ref, tee: colour } }
  })

  // Everything made by `shape` on a par 3 counts as surveyed, and nothing on other holes does.
  const isMeasured = par === 3
  const shape = (tags: Record<string, string>, polygon: Polygon): Shape => ({
    to: 'map',
    tags,
    polygon,
    isSurveyed: isMeasured,
  })
  const shapes = [
    ...tees.map(({ ring, tags }) => shape(tags, [ring])),
    shape({ golf: 'green', ref }, [green]),
    ...differencePolygons([[fringe]], [[green], ...greenBunkers.map(ring => [ring])]).map(polygon =>
      shape({ golf: 'fringe' }, polygon),
    ),
    ...greenBunkers.map(ring => shape({ golf: 'bunker' }, [ring])),
  ]
  // A par 3 has no fairway, semi-rough or fairway bunkers, and takes no dice throws for them.
  if (par === 3) return shapes

  // Every fourth fairway begins early enough to hold the forward tee.
  const start = length * (number % 4 === 1 ? 0.16 : 0.3)
  const fairwayLine = partOfLine(line, start, length)
  const fairwayLength = length - start
  const [phase, wave] = [dice.between(0, 6), dice.between(38, 55)]
  // Here `along` counts from the start of the fairway, not from the tee. The base half width is 17
  // m until 70 m before the end and then narrows to 10 m, so 35 m out it is 13.5 m. The wave
  // changes that by up to 16 percent.
  const halfWidthAt = (along: number) => {
    const toGreen = Math.min(1, Math.max(0, fairwayLength - along) / 70)
    return (10 + 7 * toGreen) * (1 + 0.16 * Math.sin(along / wave + phase))
  }
  const bunkers = (par === 5 ? [0.42, 0.5, 0.75] : [0.55, 0.63]).map((part, index) => {
    const { at, heading } = placeOn(line, length * part)
    // Bunkers alternate sides, and even holes begin on the right, odd ones on the left.
    const side = index % 2 === number % 2 ? 1 : -1
    // The cart path needs its room.
    const outward = side * pathM > 0 ? -4 : 2
    // Subtracting `start` turns a distance from the tee into one along the fairway. On a 400 m par
    // 4 starting at 120 m, the bunker at 0.55 sits at 220 m, which is 100 m into the fairway.
    const place = beside(at, heading, side * (halfWidthAt(length * part - start) + outward))
    return blob(dice, place, dice.between(11, 16), dice.between(10, 18), 18)
  })
  // Whatever lies within the fairway is cut out of it, so these surfaces do not overlap it on the
  // map.
  const cut: Polygon[] = [
    [fringe],
    ...[...greenBunkers, ...bunkers, ...tees.map(({ ring }) => ring)].map(
      (ring): Polygon => [ring],
    ),
    ...waters,
  ]
  if (number === 2 || number === 12) {
    // A mound of rough that the fairway runs around.
    cut.push([blob(dice, placeOn(line, length * 0.62).at, 13, 11, 12)])
  }
  const fairway = differencePolygons([[bandAlong(fairwayLine, halfWidthAt)]], cut)
  // The semi-rough is cut only by fringe and water, so it also runs beneath the fairway, tees and
  // bunkers.
  const around = bandAlong(fairwayLine, along => halfWidthAt(along) + 3.5)
  return [
    ...shapes,
    ...bunkers.flatMap(ring =>
      differencePolygons([[ring]], waters).map(polygon => shape({ golf: 'bunker' }, polygon)),
    ),
    ...pieces(fairway, 60, 'map', { golf: 'fairway' }),
    ...pieces(differencePolygons([[around]], [[fringe], ...waters]), 60, 'semiRough'),
  ]
}

/**
 * A negative distance in `towards` moves each node away from the middle.
 */
const grown = (ring: Ring, middle: Point, metres: number): Ring =>
  ring.map(point => towards(point, middle, -metres))

/**
 * Gives the distance to the node nearest in direction, without interpolating along the edge.
 * Comparing cosines avoids the jump at half a turn: 3.1 and -3.1 radians count as close
 * neighbours.
 */
function reachOf(ring: Ring, [x, y]: Point, angle: number): number {
  const turned = ([px, py]: Point) => Math.cos(Math.atan2(py - y, px - x) - angle)
  const [px, py] = ring.reduce((best, point) => (turned(point) > turned(best) ? point : best))
  return Math.hypot(px - x, py - y)
}

function drawHoleLine(map: MapDrawing, dice: Dice, { number, par, handicap, line }: PlannedHole) {
  const ref = String(number)
  map.line('golf', { golf: 'hole', ref, par: String(par), handicap: String(handicap) }, line)
  const [x, y] = line.at(-1)!
  // The throw moves the pin at most about 7.1 m from the middle, while the nodes of even the
  // smallest green lie about 8.2 m out, so the pin stays on the green.
  map.node('golf', { golf: 'pin', ref }, [x + dice.between(-5, 5), y + dice.between(-5, 5)])
}

function drawWaters(map: MapDrawing, lakes: Lake[], polygons: Polygon[]) {
  for (const [index, polygon] of polygons.entries()) {
    map.polygon('water', { natural: 'water', ...lakes[index]!.tags }, polygon)
  }
  // The first lake is drawn a second time as a hazard, by its outer shore alone.
  const [shore] = polygons[0]!
  map.area('golf', { golf: 'lateral_water_hazard', natural: 'water' }, shore!)
  // The widths are one number per node of the creek, between 2.0 and 4.0, beginning 3.0;3.2;3.4.
  // They must stay as many as the nodes.
  map.line(
    'water',
    {
      waterway: 'stream',
      name: 'Mill Brook',
      'teskgolf:kind': 'stream',
      'teskgolf:hazard': 'red',
      'teskgolf:widths': creek.map((_, i) => (3 + Math.sin(i / 5)).toFixed(1)).join(';'),
    },
    creek,
  )
}

/** Each half of the round has one long path, mapped hole by hole. */
function drawCartPaths(map: MapDrawing, holes: PlannedHole[]) {
  const tags = { golf: 'cartpath', highway: 'service', surface: 'asphalt' }
  const yard: Point = [clubhouse[0], clubhouse[1] - 28]
  const steps = 5
  for (const half of [holes.slice(0, 9), holes.slice(9)]) {
    // The sign of `pathM` chooses the side, positive being right of play.
    const besides = half.map(({ line, pathM }) => lineBeside(curveThrough(line), pathM, 55))
    const whole = curveThrough([yard, ...besides.flat(), yard], steps)
    let from = 0
    for (const [index, beside] of besides.entries()) {
      // Each control node takes `steps` nodes of the curve, so the same constant must serve both.
      // The first hole counts one more for the yard: with 8 nodes beside it, its part ends at node
      // 45, where the next hole begins.
      const to = from + (beside.length + (index === 0 ? 1 : 0)) * steps
      // The end node is included, so neighbouring paths share it and stay connected.
      const path = whole.slice(from, to + 1)
      drawPath(map, tags, path)
      if (half[index]!.number === 16) drawIslandWalk(map, half[index]!.line.at(-1)!, path)
      from = to
    }
  }
}

/** A footbridge to the green in the lake. */
function drawIslandWalk(map: MapDrawing, green: Point, path: Line) {
  const distanceTo = ([x, y]: Point) => Math.hypot(x - green[0], y - green[1])
  const start = path.reduce((best, node) => (distanceTo(node) < distanceTo(best) ? node : best))
  // Both points are measured from the green, 62 m and 18 m out. The two ways meet in `shore`, so
  // the walk is continuous.
  const [shore, island] = [62, 18].map(metres => towards(green, start, metres)) as [Point, Point]
  const tags = { highway: 'footway', surface: 'wood' }
  map.line('roads', tags, [start, shore])
  map.line('roads', { ...tags, bridge: 'yes' }, [shore, island])
}

function drawClubhouse(map: MapDrawing, dice: Dice) {
  const [x, y] = clubhouse
  // An L shape of 50 by 28 m, with 18 by 12 m left out in the south-east.
  const house: Ring = [
    [x - 26, y - 12],
    [x + 24, y - 12],
    [x + 24, y + 4],
    [x + 6, y + 4],
    [x + 6, y + 16],
    [x - 26, y + 16],
  ]
  map.area('buildings', { building: 'yes', name: 'Great Heath Golf Club' }, house)
  map.area('buildings', { building: 'shed' }, box([x + 75, y + 26], 22, 12, 0.2))
  map.area('landcover', { amenity: 'parking', surface: 'asphalt' }, box(carPark, 70, 45))
  map.area('golf', { golf: 'green', name: 'Putting green' }, blob(dice, [x + 68, y - 12], 30))
  const range = bandAlong(practiceRange, along => 30 + 8 * Math.sin(along / 60))
  map.area('golf', { golf: 'driving_range' }, range)
  // Only a straight range of two points fits here, as the direction comes from this pair.
  const [start, end] = practiceRange as [Point, Point]
  const turn = Math.atan2(end[1] - start[1], end[0] - start[0])
  // The tee lies 14 m behind the start, with its long side of 52 m across the range.
  map.area('golf', { golf: 'tee', name: 'Range' }, box(towards(start, end, -14), 8, 52, turn))
}
