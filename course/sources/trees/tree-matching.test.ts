/*
 * Checks thinning, size lending and the covering of traced trees by stored ones, using trees
 * placed by metres near the equator. Distances are chosen just inside or outside each limit, so a
 * changed radius or tie-break shows up as a different list. Results are compared in order, since
 * the functions promise one.
 */
import { expect, test } from 'vitest'
import { unknownTree } from '../map/osm-tree'
import type { PlacedTree } from './placed-tree'
import {
  crownsForForest,
  lendCanopySizes,
  lidarSuppressRadius,
  suppressTracedTrees,
  thinByCrownSpacing,
} from './tree-matching'

/** A tree so many metres east and north of the equator's 10° E. */
const tree = (east: number, north = 0, changes: Partial<PlacedTree> = {}): PlacedTree => ({
  ...unknownTree,
  lon: 10 + east / 111320,
  lat: north / 110574,
  source: 'canopy',
  ...changes,
})

const osm = (id: number) => ({ source: 'osm', osm: { type: 'node', id } }) as const

test('tall trees win their place, then southern ones', () => {
  // Crowns of 10 m that may touch to a half: trees of one height need 5 m.
  const table = { table: [[4, 10]] as const, spacingFactor: 0.5, courses: 2 }
  // Gives the input indexes of the trees kept, in input order, although the thinning itself visits
  // the tallest first.
  const kept = (...trees: PlacedTree[]) =>
    thinByCrownSpacing(trees, 'arid', table).map(one => trees.indexOf(one))
  // The 9 m tree beats the 5 m one 4 m away; the last stands 6 m off and stays.
  expect(kept(tree(0, 0, { heightM: 5 }), tree(4, 0, { heightM: 9 }), tree(10))).toEqual([1, 2])
  // With equal heights the southernmost goes first: it crowds out the tree at 3 m but not the one
  // at 5.1 m.
  expect(kept(tree(0, 3), tree(0, 0), tree(0, 5.1))).toEqual([1, 2])
})

test('a forest whose surveys thin nothing still gives crowns', () => {
  // Both trees share one spot, so any spacing at all would drop the shorter.
  const trees = [tree(0, 0, { heightM: 2 }), tree(0, 0, { heightM: 50 })]
  const { crowns, forest } = crownsForForest(trees, 'arid')
  expect(forest).toBe('arid')
  expect(crowns.map(crown => crown.crownM)).toEqual([
    expect.closeTo(4.711, 3),
    expect.closeTo(6.238, 3),
  ])
})

test('map trees take the sizes they lack from the nearest free crown', () => {
  const bare = tree(0, 0, osm(1))
  const measured = tree(20, 0, { ...osm(2), heightM: 8, crownM: 3 })
  // The first crown lends its sizes to the bare tree and the second, left without a partner,
  // stays. The third is used up by the measured tree, which needs nothing, hence two crowns under
  // map trees but one lending.
  const crowns = [
    tree(1, 0, { heightM: 12, crownM: 6 }),
    tree(-1, 0, { heightM: 30, crownM: 6 }),
    tree(20.5, 0, { heightM: 15, crownM: 6 }),
    tree(60, 0, { heightM: 15, crownM: 6 }),
  ]
  expect(lendCanopySizes([bare, measured], crowns)).toEqual({
    trees: [
      crowns[1],
      crowns[3],
      { ...bare, heightM: 12, crownM: 6, sizeFromCanopy: true },
      measured,
    ],
    crownsUnderOsm: 2,
    sizesLent: 1,
  })
  const { source: _, ...unsourced } = crowns[0]!
  expect(lendCanopySizes([], [unsourced], 'lidar').trees).toEqual([
    { ...crowns[0], source: 'lidar' },
  ])
})

test('stored trees cover the traced ones that are the same', () => {
  const stored = [
    tree(0, 0, { ...osm(1), id: '1:2:3:4', edited: true }),
    tree(100, 0, { removed: true }),
  ]
  // The same map element is covered even 5 km away, while a different one at the same spot is not.
  // Around a removed tree the limit is 2 m and the source must match. Laser trees use their own
  // radius: 2 m at unknown height, up to 7 m for tall ones.
  const traced = {
    sameElement: tree(5000, 0, osm(1)),
    otherElement: tree(0, 0, osm(2)),
    removedCrown: tree(101.9, 0),
    beyondRemoved: tree(102.1, 0),
    otherSource: tree(100, 0, { source: 'generated' }),
    lowLidar: tree(1.9, 0, { source: 'lidar' }),
    fartherLidar: tree(2.1, 0, { source: 'lidar' }),
    tallLidar: tree(6.9, 0, { source: 'lidar', heightM: 60 }),
  }
  const { trees, suppressed } = suppressTracedTrees(Object.values(traced), stored)
  // Stored trees come back without their ids, but with their other fields, such as edited.
  const { id: _, ...first } = stored[0]!
  expect(trees).toEqual([
    first,
    stored[1],
    traced.otherElement,
    traced.beyondRemoved,
    traced.otherSource,
    traced.fartherLidar,
  ])
  expect(suppressed).toBe(4)
  expect([lidarSuppressRadius(null, null), lidarSuppressRadius(60, 'tropical')]).toEqual([
    2,
    expect.closeTo(4.778, 3),
  ])
})
