import { expect, test } from 'vitest'
import type { Ring } from '../../geometry/point'
import { seededRandom } from '../../geometry/seeded-random'
import {
  customAssetTags,
  isPlacedObjectTags,
  libraryObjectOf,
  libraryObjectTags,
  rowPlacements,
  scatterPlacements,
} from './placed-objects'

const rectangle = (width: number, height: number): Ring => [
  [0, 0],
  [width, 0],
  [width, height],
  [0, height],
]

test('tags tell a placed object from any other landmark', () => {
  const placed = { key: 'k', yawDeg: 30, scale: 1.5, aboveGroundM: 1.2468 }
  const bench = libraryObjectTags({ ...placed, objectType: 'bench' })
  expect(bench).toMatchObject({ yaw: '30', scale: '1.5', aboveGround: '1.25' })
  expect(libraryObjectOf(bench)).toBe('bench')
  expect(libraryObjectOf({ ...bench, 'teskgolf:library_object': 'constructor' })).toBeNull()
  expect(isPlacedObjectTags(customAssetTags({ ...placed, assetId: 'a', contentHash: 'h' }))).toBe(
    true,
  )
  expect(isPlacedObjectTags({ 'teskgolf:custom_asset': 'yes', assetId: 'a' })).toBe(false)
})

test('objects scattered over an area keep their distance and repeat for a seed', () => {
  const scatter = (seed: number) =>
    scatterPlacements(rectangle(100, 100), 4, seededRandom(seed), false)
  const placements = scatter(1)
  expect(placements.length).toBeGreaterThan(150)
  expect(placements.length).toBeLessThanOrEqual(200)
  for (const [index, { point: a }] of placements.entries()) {
    for (const { point: b } of placements.slice(0, index)) {
      expect(Math.hypot(a[0] - b[0], a[1] - b[1])).toBeGreaterThanOrEqual(4)
    }
  }
  expect(scatter(1)).toEqual(placements)
  expect(scatter(2)).not.toEqual(placements)
  expect(scatterPlacements(rectangle(1, 1), 50, seededRandom(1), true)).toHaveLength(1)
})

test('a row keeps its spacing round a corner', () => {
  const line: Ring = [
    [0, 0],
    [10, 0],
    [10, 0],
    [10, 10],
  ]
  expect(rowPlacements(line, 4, false)).toEqual([
    { point: [0, 0], yawDeg: -90 },
    { point: [4, 0], yawDeg: -90 },
    { point: [8, 0], yawDeg: -90 },
    { point: [10, 2], yawDeg: 0 },
    { point: [10, 6], yawDeg: 0 },
    { point: [10, 10], yawDeg: 0 },
  ])
  expect(
    rowPlacements(
      [
        [0, 0],
        [5000, 0],
      ],
      0.2,
      false,
    ),
  ).toHaveLength(200)
})
