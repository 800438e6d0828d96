import { expect, test } from 'vitest'
import { resolveGroundSettings } from '../../catalogs/surfaces/ground-settings'
import type { Line, Point, Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { ringArea } from '../../geometry/ring-area'
import { setRingBoundary } from '../../sources/document/shape-provenance'
import { growCourseArea } from './course-area'
import { buildBoundaryLines, buildGroundBands, type GroundBandInput } from './ground-bands'
import { cleanLabels } from './ground-map-bands'

function rect(x: number, y: number, width: number, height = width): Ring {
  return [
    [x, y],
    [x + width, y],
    [x + width, y + height],
    [x, y + height],
  ]
}

// One hole, played from west to east across the middle of a canvas of 600 m.
const fairway = rect(200, 280, 200, 40)
const holeLine: Line = [
  [200, 300],
  [300, 300],
  [400, 300],
]

type Scene = Partial<Omit<GroundBandInput, 'golf' | 'settings'>> & {
  golf?: Partial<GroundBandInput['golf']>
  boundaryStored?: boolean
}

function scene({ golf, boundaryStored = false, ...rest }: Scene = {}): GroundBandInput {
  return {
    golf: {
      ...{ tees: [], greens: [], fairways: [fairway], bunkers: [], fringes: [], roughs: [] },
      ...{ hazards: [], holes: [{ line: holeLine }] },
      ...golf,
    },
    canvasSize: 600,
    ...{ houses: [], clubhouseRings: [], fenceLines: [], roads: [], extraPlayableRings: [] },
    waterRings: [],
    settings: resolveGroundSettings(
      boundaryStored ? [{ key: 'boundary.stored', value: true }] : [],
    ),
    ...rest,
  }
}

const build = (changes?: Scene) => buildGroundBands(scene(changes))!

/** The surface painted last at a place; smaller bands lie on larger ones. */
function groundAt({ roughBands }: ReturnType<typeof build>, ...point: Point) {
  const band = roughBands.findLast(({ points }) => pointInRing(point, points))
  return band && [band.surface, band.ground].filter(Boolean).join(' ')
}

const inBounds = (result: { outOfBounds: Ring[] }, ...point: Point) =>
  result.outOfBounds.some(ring => pointInRing(point, ring))

test('the course is what lies along its holes, and what lies next to that', () => {
  const near = rect(420, 300, 20)
  const next = rect(465, 300, 20)
  const far = rect(520, 300, 20)
  const grown = growCourseArea([far, next, near, fairway], [], [holeLine])
  expect(new Set(grown)).toEqual(new Set([fairway, near, next]))
  expect(growCourseArea([far, near], [], [])).toEqual([far, near])
  expect(buildGroundBands(scene({ golf: { fairways: [] } }))).toBeNull()
})

test('rough runs round the course, and native ground round the rough', () => {
  const parkland = build()
  expect(groundAt(parkland, 300, 265)).toBe('rough')
  expect(groundAt(parkland, 300, 245)).toBe('deep_rough')
  expect(groundAt(parkland, 300, 220)).toBeUndefined()
  expect(build({ nativeGround: 'links' })).toEqual(parkland)
  expect(groundAt(build({ nativeGround: 'desert' }), 300, 245)).toBe('desert scrub')
})

test('a surface with mapped rough gets no band of its own, only its surroundings', () => {
  const mapped = build({ golf: { roughs: [rect(180, 260, 240, 80)] }, nativeGround: 'desert' })
  expect(mapped.roughBands.some(({ band }) => band === 'rough')).toBe(false)
  expect(groundAt(mapped, 300, 265)).toBe('desert bare')
})

test('ground wholly under water is left out, unless the course has an island in it', () => {
  const pond = rect(100, 200, 400, 200)
  const pieces = [{ cls: 'lush', points: rect(120, 220, 30) }]
  const flooded = { groundMap: { pieces }, waterRings: [pond] }
  expect(groundAt(build({ groundMap: { pieces } }), 135, 235)).toBe('deep_rough')
  expect(groundAt(build(flooded), 135, 235)).toBeUndefined()
  expect(groundAt(build(flooded), 300, 300)).toBe('rough')
})

test('without a mapped boundary, houses, roads and fences bound the course', () => {
  const open = build()
  expect(inBounds(open, 300, 235)).toBe(true)
  expect(inBounds(open, 300, 225)).toBe(false)
  expect(open.outOfBoundsSources).toEqual(open.outOfBounds.map(() => null))

  const road = {
    points: [
      [100, 265],
      [500, 265],
    ] as Line,
    widthM: 6,
  }
  const byRoad = build({ roads: [road] })
  expect(inBounds(byRoad, 300, 265)).toBe(false)
  expect(inBounds(byRoad, 300, 240)).toBe(false)
  expect(inBounds(byRoad, 300, 340)).toBe(true)

  const fenced = build({
    fenceLines: [
      [
        [100, 350],
        [500, 350],
      ],
    ],
  })
  expect(inBounds(fenced, 300, 345)).toBe(true)
  expect(inBounds(fenced, 300, 360)).toBe(false)

  const terrace = [0, 1, 2, 3].map(house => rect(260 + house * 20, 235, 15, 20))
  expect(inBounds(build({ houses: terrace }), 300, 245)).toBe(false)
  const atEdge = build({ golf: { fairways: [rect(0, 280, 200, 40)], holes: [] } })
  expect(Math.min(...atEdge.outOfBounds.flat().map(([x]) => x))).toBeGreaterThan(-2)
})

test('a mapped boundary holds, and widens only for golf that it leaves out', () => {
  const boundary = rect(150, 230, 270, 140)
  const held = build({ golf: { courseBoundary: [boundary] } })
  expect(held.outOfBounds).toEqual([boundary])
  expect(held.outOfBoundsSources).toEqual([{ ring: boundary, asMapped: true }])
  expect(held.outOfBoundsSources[0]!.ring).toBe(boundary)

  const green = rect(425, 280, 40)
  const widened = build({ golf: { courseBoundary: [boundary], greens: [green] } })
  expect(widened.outOfBoundsSources).toEqual([{ ring: boundary, asMapped: false }])
  expect(inBounds(widened, 510, 300)).toBe(true)
  expect(inBounds(widened, 520, 300)).toBe(false)

  const tee = rect(415, 290, 10, 8)
  const nudged = build({ golf: { courseBoundary: [boundary], tees: [tee] } })
  expect(inBounds(nudged, 427, 294)).toBe(true)
  expect(inBounds(nudged, 431, 294)).toBe(false)
})

test('a stored boundary is drawn as it is, inner lines apart', () => {
  const outer = rect(250, 250, 50)
  const inner = setRingBoundary(rect(260, 260, 10), { inner: true, origin: 'player' })
  const stored = scene({
    golf: { courseBoundary: [inner, outer] },
    clubhouseRings: [rect(100, 100, 20)],
    boundaryStored: true,
  })
  const lines = {
    outOfBounds: [outer],
    outOfBoundsSources: [{ ring: outer, asMapped: true }],
    innerOutOfBounds: [inner],
    innerOutOfBoundsSources: [{ ring: inner, asMapped: true }],
  }
  expect(buildBoundaryLines(stored)).toEqual(lines)
  expect(buildGroundBands(stored)).toMatchObject({ ...lines, courseBuildingRough: [] })

  const [rough] = build({ clubhouseRings: [rect(100, 100, 20)] }).courseBuildingRough
  expect(ringArea(rough!)).toBeGreaterThan(1600)
})

test('a ground map decides the ground, but the course keeps a skirt of rough', () => {
  const map = {
    pieces: [
      { cls: 'scrub', points: rect(100, 200, 400, 200) },
      { cls: 'turf', points: rect(120, 220, 40) },
      { cls: 'bare', points: rect(440, 220, 40) },
      { cls: 'constructor', points: rect(0, 0, 90) },
    ],
  }
  const desert = build({ groundMap: map, nativeGround: 'desert' })
  expect(groundAt(desert, 300, 230)).toBe('desert scrub')
  expect(groundAt(desert, 140, 240)).toBe('rough')
  expect(groundAt(desert, 460, 240)).toBe('desert bare')
  expect(groundAt(desert, 300, 278)).toBe('rough')
  expect(groundAt(desert, 45, 45)).toBeUndefined()
  expect(groundAt(build({ groundMap: map }), 460, 240)).toBe('rough')
})

test('labels lose their threads and close their cracks', () => {
  const w = 30
  const labels = new Uint8Array(w * w)
  const fill = (x: number, y: number, width: number, height: number, label: number) => {
    for (let row = y; row < y + height; row++) labels.fill(label, row * w + x, row * w + x + width)
  }
  fill(2, 2, 10, 20, 1)
  fill(14, 2, 10, 20, 2)
  fill(4, 22, 1, 6, 1)
  cleanLabels({ w, h: w, cell: 1, originX: 0, originY: 0 }, labels, 2, 2)
  const at = (x: number, y: number) => labels[y * w + x]
  expect([at(11, 10), at(12, 10), at(13, 10), at(14, 10)]).toEqual([1, 1, 2, 2])
  expect(at(4, 26)).toBe(0)
  expect(at(28, 28)).toBe(0)
})
