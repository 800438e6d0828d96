/*
 * Checks how water tags become a record, a kind and a list of stretches, mostly by what happens to
 * values that aren't known.
 */
import { expect, test } from 'vitest'
import type { Point } from '../../geometry/point'
import {
  parseWaterStretches,
  waterKindFor,
  waterRecordFromTags,
  withoutWaterTags,
} from './water-tags'

test('a water record holds what its tags say and passes over unknown values', () => {
  // The unknown 'blue' gives way to penalty_area. 'constructor' is a name that plain objects
  // inherit, so a careless lookup would find it; neither it nor 'timber' may appear in the record.
  expect(
    waterRecordFromTags(
      {
        'teskgolf:water': 'w1',
        'teskgolf:hazard': 'blue',
        penalty_area: 'yellow',
        'teskgolf:edge': 'reeds',
        'teskgolf:bank': 'constructor',
        'teskgolf:wall': 'timber',
        'teskgolf:kind': 'pond',
      },
      'way/7',
    ),
  ).toEqual({ id: 'w1', key: 'water:way/7', hazardType: 'yellow', edgeType: 'reeds', kind: 'pond' })
  // Without an element reference the key is built from the water's id.
  expect(waterRecordFromTags({ 'teskgolf:water': 'w1' }).key).toBe('water:w1')
  expect(waterRecordFromTags({})).toEqual({ hazardType: 'red' })
})

// On a line, 'lake' gives way to the waterway tag, but 'river' stands. The unknown 'swamp' leaves
// the choice to the water tag, and without any tags the kind is 'lake'.
test.each([
  ['lake', { waterway: 'river' }, 'line', 'river'],
  ['lake', { waterway: 'ditch' }, 'line', 'stream'],
  ['river', { waterway: 'ditch' }, 'line', 'river'],
  [undefined, { water: 'ocean' }, 'area', 'sea'],
  [undefined, { waterway: 'riverbank' }, 'area', 'river'],
  ['swamp', { water: 'pond' }, 'area', 'pond'],
  ['sea', { water: 'pond' }, 'area', 'sea'],
  [undefined, {}, 'area', 'lake'],
] as const)('kind "%s" with %o on a %s is %s', (kindTag, tags, geometry, kind) => {
  expect(waterKindFor(kindTag, { ...tags }, geometry)).toBe(kind)
})

test('a shape keeps its other tags', () => {
  expect(withoutWaterTags({ 'teskgolf:edges': 'reeds', natural: 'water' })).toEqual({
    natural: 'water',
  })
})

test('stretches belong to the points they were written for', () => {
  const ring: Point[] = [
    [0, 0],
    [10, 0],
    [10, 10],
  ]
  // Semicolons part the points, a bar the two banks, and a slash the edge from its bank type. An
  // unknown edge makes the bank null, while an unknown bank type is only left out.
  expect(parseWaterStretches('reeds/mown|gravel;;turf/gravel/x', ring)).toEqual([
    { at: [0, 0], banks: [{ edge: 'reeds', bank: 'mown' }, null] },
    { at: [10, 0], banks: [null] },
    { at: [10, 10], banks: [{ edge: 'turf' }] },
  ])
  // Two entries can't be matched to three points.
  expect(parseWaterStretches('reeds;turf', ring)).toBeUndefined()
  // The count fits, but no entry holds a known edge.
  expect(parseWaterStretches('gravel;;', ring)).toBeUndefined()
})
