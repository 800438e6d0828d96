/*
 * Checks how stored and traced trees of a course come together and how its woods are planted.
 * Trees start as canvas points, become longitude and latitude, are packed into tiles by
 * mergeTreesIntoTiles and come back as canvas points from buildTreeSet, so expected positions
 * cover the whole round trip. The planting tests call tracedTreesOf directly and see the trees
 * before they are packed. Because buildTreeSet remembers its result by sources object, a changed
 * case needs a new object.
 */
import { expect, test } from 'vitest'
import { makeCanvasUnprojector } from '../../geometry/canvas-projection'
import type { Point, Ring } from '../../geometry/point'
import type { ForestRing } from '../map/map-context'
import { unknownTree } from '../map/osm-tree'
import { buildTreeSet, type CourseTreeSources, mergeTreesIntoTiles } from './course-tree-set'
import type { PlacedTree } from './placed-tree'
import { tracedTreesOf } from './traced-trees'

/**
 * The outer square decides what counts as on the canvas: 1200 around 1000 leaves 100 on each side,
 * so x = 1090 is inside and x = 1101 is not.
 */
const canvas = {
  center: [11.5, 48.1] as Point,
  canvasSize: 1000,
  outerCanvasSize: 1200,
  osmShiftMeters: { x: 3, y: -4 },
}
const toLonLat = makeCanvasUnprojector(canvas, canvas.canvasSize)

/** A tree at a canvas point, as it is placed by longitude and latitude. */
function treeAt([x, y]: Point, changes: Partial<PlacedTree> = {}): PlacedTree {
  // Takes the OSM shift out again, as toLonLat is made without it. Canvas y runs against the
  // shift's y, so a shift of -4 adds 4 and 4 is subtracted here.
  const [lon, lat] = toLonLat(x - 3, y - 4)
  return { ...unknownTree, lon, lat, source: 'player', ...changes }
}

const square = (x: number, y: number, size: number): Ring => [
  [x, y],
  [x + size, y],
  [x + size, y + size],
  [x, y + size],
]

/**
 * By default the course owns its trees and has nothing to trace. A change replaces a whole field,
 * which is why withTrees spreads the empty layers back in.
 */
function sources(changes: Partial<CourseTreeSources> = {}): CourseTreeSources {
  return {
    osmCtx: {
      osmTreePoints: [],
      osmForestRings: [],
      houseRings: [],
      landcoverRings: [],
      roadLines: [],
      waterRings: [],
    },
    groundSettings: [{ key: 'trees.stored', value: true }],
    ...changes,
  }
}

const withTrees = (...points: CourseTreeSources['osmCtx']['osmTreePoints']) => ({
  ...sources().osmCtx,
  osmTreePoints: points,
})

const near = ([x, y]: Point) => [expect.closeTo(x, 1), expect.closeTo(y, 1)]

test('a course that owns its trees replaces those on its canvas by traced ones', () => {
  const outside: Point = [1300, 500]
  // The first two lie inside the outer square and give way to traced trees. The last two lie
  // beyond it and stay in the tiles, but the removed one yields no point.
  const treeTiles = mergeTreesIntoTiles(
    [],
    [
      treeAt([500, 500]),
      treeAt([1090, 500]),
      treeAt(outside, { edited: true, source: 'osm', osm: { type: 'node', id: 9 }, heightM: 7 }),
      treeAt([1310, 500], { removed: true }),
    ],
    canvas,
  )
  const osmCtx = withTrees(
    { point: [200, 300], tags: { genus: 'Quercus', height: '12' }, osmRef: 'way/5' },
    // The studio stored this one already, outside the canvas.
    { point: [400, 300], osmRef: 'node/9' },
    { point: [1101, 300], osmRef: 'node/10' },
  )
  const owned = sources({ treeTiles, osmCtx })
  const set = buildTreeSet(canvas, owned)
  expect(set.points).toHaveLength(2)
  expect(set.points).toEqual(
    expect.arrayContaining([
      { point: near([200, 300]), heightM: 12, crownM: null },
      { point: near(outside), heightM: 7, crownM: null },
    ]),
  )
  expect(set.tracedTrees).toMatchObject([{ group: 'oak', osm: { type: 'way', id: 5 } }])
  // The same sources object must return the very same set, not an equal one.
  expect(buildTreeSet(canvas, owned)).toBe(set)

  // None of these makes the course an owner: no setting, one bound to a shape, and the text "true"
  // in place of the boolean.
  for (const groundSettings of [
    [],
    [{ key: 'trees.stored', value: true, shape: 'p1' }],
    [{ key: 'trees.stored', value: 'true' }],
  ]) {
    const borrowed = buildTreeSet(canvas, sources({ treeTiles, osmCtx, groundSettings }))
    expect(borrowed).toMatchObject({ tiles: treeTiles, traced: 0 })
    expect(borrowed.points).toHaveLength(3)
  }
})

test('woods are planted with what their tags and their choice say', () => {
  const osmForestRings: ForestRing[] = [
    {
      points: square(100, 100, 60),
      tags: { leaf_type: 'needleleaved', leaf_cycle: 'evergreen' },
      treeType: 'Tree_Norway_Spruce',
      treeSpacingCm: 1000,
    },
    { points: square(300, 100, 60), tags: { source: 'canopy', genus: 'Acer', height: '18 m' } },
  ]
  const trees = tracedTreesOf(
    sources({
      osmCtx: {
        ...sources().osmCtx,
        osmForestRings,
        roadLines: [
          {
            surface: 'motorway',
            isBridge: false,
            points: [
              [130, 0],
              [130, 300],
            ],
          },
        ],
      },
    }),
    point => toLonLat(...point) as Point,
  )
  const spruces = trees.filter(tree => tree.source === 'generated')
  const crowns = trees.filter(tree => tree.source === 'canopy')
  // Ten metres apart, a 60 m square has at most 7 x 7 = 49 nodes. The motorway and jitter over the
  // edge take some away, so the bound is loose.
  expect(spruces.length).toBeGreaterThan(15)
  expect(new Set(spruces.map(tree => tree.species))).toEqual(new Set(['Tree_Norway_Spruce']))
  expect(spruces[0]).toMatchObject({
    group: 'pine',
    leafType: 'needleleaved',
    leafCycle: 'evergreen',
    heightM: null,
    crownM: null,
  })
  // Canopy trees get the crown of their height and are thinned by it.
  expect(crowns.length).toBeGreaterThan(20)
  expect(crowns[0]).toMatchObject({
    group: null,
    heightM: 18,
    crownM: expect.closeTo(8.15, 1),
    species: null,
  })
})

test('a broken tile is reported, not passed over', () => {
  const [tile] = mergeTreesIntoTiles([], [treeAt([500, 500])], canvas)
  const treeTiles = [{ ...tile!, trees: new Uint8Array([3]) }]
  expect(() => buildTreeSet(canvas, sources({ treeTiles }))).toThrow('tree tile format 3')
})

test('a wood mapped with trees a centimetre apart does not fill the memory', () => {
  // With the least spacing of 0.5 m, a 20 m side has 41 nodes and the square 1681. At one
  // centimetre it would have about four million.
  const osmForestRings: ForestRing[] = [{ points: square(0, 0, 20), tags: {}, treeSpacingCm: 1 }]
  const trees = tracedTreesOf(
    sources({ osmCtx: { ...sources().osmCtx, osmForestRings } }),
    point => point,
  )
  expect(trees.length).toBeGreaterThan(500)
  expect(trees.length).toBeLessThan(2500)
})
