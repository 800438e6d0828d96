/**
 * Aerial pictures as an imagery service has them: Web Mercator tiles, painted from the courses'
 * own golf shapes and map, with a little grain so that they look like ground from above.
 */
import { isClosedRing, type OsmElement, osmPoints } from '../../../course/catalogs/osm-element'
import { ringBounds } from '../../../course/geometry/canvas-geometry'
import type { Point, Ring } from '../../../course/geometry/point'
import { Reply } from '../refusal'
import type { RouteGroup } from '../routing'
import type { Course } from '../world/course/course'
import type { Town } from '../world/course/regions'
import { type DrawnCourse, drawSmallCourse } from '../world/course/small-course'
import { encodePng } from './encode-png'
import { townsWithoutCourse } from './places'

type Colour = [red: number, green: number, blue: number]

type Stroke = {
  rings: Ring[]
  /** On the ground, in metres; areas are filled. */
  width?: number
  colour: Colour
  grain: number
  box: ReturnType<typeof ringBounds>
}

const side = 256
/** Of the whole world, in metres, where the courses lie. */
const groundWidth = 26_000_000
const ground: Colour = [96, 110, 68]

const golfColours = new Map<string, [colour: Colour, grain: number]>([
  ['rough', [[86, 108, 58], 12]],
  ['deepRough', [[104, 108, 66], 18]],
  ['semiRough', [[84, 116, 60], 8]],
  ['desert', [[176, 156, 120], 12]],
  ['pineStraw', [[128, 100, 72], 12]],
  ['fairway', [[104, 146, 74], 5]],
  ['fringe', [[108, 152, 78], 4]],
  ['tee', [[116, 158, 84], 4]],
  ['green', [[132, 172, 96], 3]],
  ['bunker', [[222, 208, 170], 6]],
  ['waterHazard', [[52, 74, 82], 3]],
])

const roughs = ['rough', 'deepRough', 'semiRough', 'desert', 'pineStraw']

/** The first tag that an element carries decides. */
const mapLooks: [table: string, tag: string, colour: Colour, grain: number, width?: number][] = [
  ['landcover', 'farmland', [140, 134, 84], 6],
  ['landcover', 'meadow', [112, 124, 74], 9],
  ['landcover', 'residential', [122, 122, 108], 12],
  ['landcover', 'forest', [46, 66, 40], 22],
  ['landcover', 'wood', [46, 66, 40], 22],
  ['landcover', '', [108, 118, 76], 10],
  ['trees', '', [46, 66, 40], 22],
  ['water', '', [50, 72, 82], 3],
  ['roads', 'path', [168, 160, 140], 4, 2],
  ['roads', 'footway', [168, 160, 140], 4, 2],
  ['roads', '', [132, 132, 130], 4, 6],
  ['buildings', '', [150, 112, 96], 6],
]

/** The world as a square of side 1. */
export const mercator = ([lon, lat]: Readonly<Point>): Point => {
  const angle = (lat * Math.PI) / 180
  return [(lon + 180) / 360, 0.5 - Math.log(Math.tan(Math.PI / 4 + angle / 2)) / (2 * Math.PI)]
}

const strokeOf = (rings: Ring[], colour: Colour, grain: number, width?: number): Stroke => ({
  rings,
  colour,
  grain,
  width,
  box: ringBounds(rings.flat()),
})

type Seen = Pick<DrawnCourse, 'golf' | 'rows'> & Pick<Partial<Course>, 'projectId'>

/** On the rough stand trees, lakes and the clubhouse; what is played from lies on top. */
function* strokesOf(course: Seen): Generator<Stroke> {
  yield* mapStrokes(course, table => table === 'landcover')
  yield* golfStrokes(course, kind => roughs.includes(kind))
  yield* mapStrokes(course, table => table !== 'landcover')
  yield* golfStrokes(course, kind => !roughs.includes(kind))
}

function* mapStrokes({ rows }: Seen, isWanted: (table: string) => boolean): Generator<Stroke> {
  for (const [table, tag, colour, grain, width] of mapLooks) {
    if (!isWanted(table)) continue
    for (const element of rows.map?.[table]?.elements ?? []) {
      if (lookOf(table, element) !== tag) continue
      const { lon, lat, members = [element] } = element
      const lines = members.map(part => osmPoints(part?.geometry))
      const rings = lines.map(line => line.map(mercator))
      const streamWidth = table === 'water' && !lines.some(isClosedRing) ? 6 : undefined
      if (rings.flat().length > 1) yield strokeOf(rings, colour, grain, width ?? streamWidth)
      else if (lon && lat && table === 'trees') yield crownOf(mercator([lon, lat]), colour, grain)
    }
  }
}

function* golfStrokes({ golf }: Seen, isWanted: (kind: string) => boolean): Generator<Stroke> {
  for (const [kind, [colour, grain]] of golfColours) {
    if (!isWanted(kind)) continue
    for (const shape of golf) {
      // What players draw was not there when the picture was taken.
      if (shape.kind !== kind || shape.removed || shape.origin === 'player') continue
      const rings = shape.rings.map(({ points }) => points.map(mercator))
      if (rings.flat().length > 2) yield strokeOf(rings, colour, grain)
    }
  }
}

function crownOf([x, y]: Point, colour: Colour, grain: number): Stroke {
  const reach = 4 / groundWidth
  const ring = [0, 1, 2, 3, 4, 5, 6, 7].map((turn): Point => {
    const angle = (turn / 4) * Math.PI
    return [x + reach * Math.cos(angle), y + reach * Math.sin(angle)]
  })
  return strokeOf([ring], colour, grain)
}

function lookOf(table: string, { tags = {} }: OsmElement): string {
  const words = new Set(Object.values(tags))
  return mapLooks.find(([name, tag]) => name === table && (tag === '' || words.has(tag)))?.[1] ?? ''
}

const strokesByCourse = new WeakMap<Seen, Stroke[]>()
const painted = new Map<string, Uint8Array>()

const drawnInTown = new WeakMap<Town, Seen>()

/** What stands in a town before somebody adds its course, who needs to see where to put it. */
function unlistedCourse(town: Town): Seen {
  const known = drawnInTown.get(town)
  if (known) return known
  const drawn = drawSmallCourse([town.lon, town.lat], [4, 5, 3, 4, 4, 3, 5, 4, 4], () => '')
  drawnInTown.set(town, drawn)
  return drawn
}

export function aerialPicture(
  courses: readonly Course[],
  z: number,
  x: number,
  y: number,
  unlisted: readonly Seen[] = [],
) {
  // Courses that players add are seen from above, too.
  const name = `${courses.length}/${unlisted.length}/${z}/${x}/${y}`
  const known = painted.get(name)
  if (known) return known
  const pixels = new Uint8Array(side * side * 3)
  const grains = new Uint8Array(side * side).fill(10)
  for (let index = 0; index < pixels.length; index++) pixels[index] = ground[index % 3]!
  const scale = side * 2 ** z
  const [left, top] = [x * side, y * side]
  for (const course of [...courses, ...unlisted]) {
    // Designs stand nowhere on earth.
    if (course.projectId) continue
    let strokes = strokesByCourse.get(course)
    if (!strokes) {
      strokes = [...strokesOf(course)]
      strokesByCourse.set(course, strokes)
    }
    for (const stroke of strokes) paint(pixels, grains, stroke, scale, left, top)
  }
  for (const [index, grain] of grains.entries()) {
    // The same at every visit, and without a seam between tiles.
    const noise = grainAt(left + (index % side), top + Math.floor(index / side)) * grain
    for (let part = 0; part < 3; part++) {
      const at = 3 * index + part
      pixels[at] = Math.min(255, Math.max(0, pixels[at]! + noise))
    }
  }
  const picture = encodePng(pixels, side, side)
  painted.set(name, picture)
  return picture
}

function grainAt(x: number, y: number): number {
  const hash = (a: number, b: number) => {
    const value = Math.imul(a ^ Math.imul(b, 0x9e3779b1), 0x85ebca6b)
    return ((value ^ (value >>> 15)) & 1023) / 512 - 1
  }
  return hash(x, y) * 0.6 + hash(x >> 2, y >> 2) * 0.6
}

/** Fills by scan lines, even-odd; a line is a row of boxes as wide as itself. */
function paint(
  pixels: Uint8Array,
  grains: Uint8Array,
  { rings, width, colour, grain, box }: Stroke,
  scale: number,
  left: number,
  top: number,
) {
  const reach = width ? Math.max(0.5, (width * scale) / groundWidth / 2) : 0
  if (box.maxX * scale + reach < left || box.minX * scale - reach > left + side) return
  if (box.maxY * scale + reach < top || box.minY * scale - reach > top + side) return
  const fill = (row: number, from: number, to: number) => {
    for (let column = Math.max(0, from); column < Math.min(side, to); column++) {
      const index = row * side + column
      pixels.set(colour, 3 * index)
      grains[index] = grain
    }
  }
  const areas = width ? rings.flatMap(ring => bandsOf(ring, reach / scale)) : [rings]
  for (const area of areas) {
    const ys = area.flatMap(ring => ring.map(([, y]) => y * scale - top))
    const first = Math.max(0, Math.floor(ys.reduce((a, b) => Math.min(a, b))))
    const last = Math.min(side - 1, Math.ceil(ys.reduce((a, b) => Math.max(a, b))))
    for (let row = first; row <= last; row++) {
      const crossings: number[] = []
      for (const ring of area) {
        for (const [index, [x, y]] of ring.entries()) {
          const [nextX, nextY] = ring[(index + 1) % ring.length]!
          const [y1, y2] = [y * scale - top - row - 0.5, nextY * scale - top - row - 0.5]
          if (y1 < 0 === y2 < 0) continue
          const [x1, x2] = [x * scale - left, nextX * scale - left]
          crossings.push(x1 + ((x2 - x1) * y1) / (y1 - y2))
        }
      }
      crossings.sort((a, b) => a - b)
      for (let index = 0; index + 1 < crossings.length; index += 2) {
        fill(row, Math.round(crossings[index]!), Math.round(crossings[index + 1]!))
      }
    }
  }
}

function bandsOf(line: Ring, reach: number): Ring[][] {
  return line.slice(1).map(([x2, y2], index) => {
    const [x1, y1] = line[index]!
    const length = Math.hypot(x2 - x1, y2 - y1) || 1
    const [dx, dy] = [((x2 - x1) / length) * reach, ((y2 - y1) / length) * reach]
    return [
      [
        [x1 - dx - dy, y1 - dy + dx],
        [x2 + dx - dy, y2 + dy + dx],
        [x2 + dx + dy, y2 + dy - dx],
        [x1 - dx + dy, y1 - dy - dx],
      ],
    ]
  })
}

/** Soon asked for again: a course that was added since is on them. */
const png = { 'Content-Type': 'image/png', 'Cache-Control': 'max-age=60' }
const noWords = encodePng(new Uint8Array(4), 1, 1)

export const worldImageryRoutes: RouteGroup = {
  everyone: {
    'GET /ArcGIS/rest/services/World_Imagery/MapServer/tile/:z/:y/:x': ({ state, params }) => {
      const { z, y, x } = params
      const unlisted = townsWithoutCourse(state).map(unlistedCourse)
      const picture = aerialPicture(state.courses, Number(z), Number(x), Number(y), unlisted)
      return new Reply(200, picture, png)
    },
    'GET /ArcGIS/rest/services/Reference/:layer/MapServer/tile/:z/:y/:x': () =>
      new Reply(200, noWords, png),
  },
}
