import { expect, test } from 'vitest'
import { type GroundSetting, groundSettingColumns } from '../../catalogs/surfaces/ground-settings'
import type { Point, Ring } from '../../geometry/point'
import { fitPolygonCurve, fitTeeCurve } from '../../layout/curve-fitting'
import { canonicalValue, sameField } from '../changes/canonical-value'
import { slotLabel } from '../shapes/shape-nouns'
import { fieldDiffs, fieldLabel, treeTypeText } from './field-words'
import {
  currentSettingText,
  defaultSettingText,
  newSettingText,
  settingLabel,
  settingValueText,
} from './ground-setting-words'
import { reshapeWords, shiftWords } from './outline-words'

const square: Ring = [
  [0, 0],
  [10, 0],
  [10, 10],
  [0, 10],
]
const withMiddle: Ring = [[0, 0], [5, 0], ...square.slice(1)]
const moved = (ring: Ring, east: number, down: number): Ring =>
  ring.map(([x, y]) => [x + east, y + down])

const mapped = Array.from({ length: 60 }, (_, node): Point => {
  const angle = (node * Math.PI) / 30
  return [40 * Math.cos(angle), 20 * Math.sin(angle)]
})
const drawn = fitPolygonCurve(mapped).points as Ring
const tee = fitTeeCurve(square).points as Ring

test.each<[string, Ring | null, Ring, string]>([
  ['moved as a whole', square, moved(square, 3, 4), 'Moved 5 m south-east'],
  ['moved, losing the middle of an edge', withMiddle, moved(square, 2, 0), 'Moved 2 m east'],
  ['a corner taken out', square, square.slice(1), 'Reshaped: 1 node removed'],
  ['nodes put in', square, withMiddle, 'Reshaped: 1 node added'],
  [
    'one dragged, one put in',
    square,
    [[0, 0], [5, 0], [12, 0], ...square.slice(2)],
    'Reshaped: 1 node moved, 1 added',
  ],
  [
    'the middle of an edge dragged',
    withMiddle,
    withMiddle.with(1, [5, 3]),
    'Reshaped: 1 node moved',
  ],
  [
    'of the map, one node dragged',
    mapped,
    drawn.with(3, [drawn[3]![0] + 4, drawn[3]![1] + 4]),
    'Reshaped: 1 node moved',
  ],
  [
    'of the map, a node dragged that only a neighbour needs',
    mapped,
    drawn.toSpliced(1, 0, [mapped[1]![0] + 4, mapped[1]![1]]),
    'Reshaped: 1 node moved',
  ],
  [
    'of the map, turned',
    mapped,
    drawn.map(([x, y]): Point => [x * 0.8 - y * 0.6, x * 0.6 + y * 0.8]),
    `Reshaped: ${drawn.length} nodes moved`,
  ],
  ['of a tee, moved', square, moved(tee, 0, -3), 'Moved 3 m north'],
  ['of a tee, one node dragged', square, tee.with(0, [-2, -2]), 'Reshaped: 1 node moved'],
  [
    'closed by its first node, and turned',
    [...square, square[0]!],
    [...square, square[0]!].map(([x, y]): Point => [x * 0.8 - y * 0.6 + 9, x * 0.6 + y * 0.8]),
    'Reshaped: 4 nodes moved',
  ],
  ['the same nodes', square, square, 'Reshaped: its curves'],
  ['no earlier outline', null, square, 'Reshaped'],
])('an outline: %s', (_case, before, after, words) => {
  expect(reshapeWords(before, after)).toBe(words)
})

test('directions have north up although the canvas grows downward', () => {
  expect(shiftWords(3, -4)).toBe('Moved 5 m north-east')
  expect(shiftWords(0, 2.04)).toBe('Moved 2 m south')
  expect(shiftWords(-1, 0)).toBe('Moved 1 m west')
})

test('a spacing of its default is no difference, but only on the shape itself', () => {
  expect(sameField('treeSpacingCm', 700, undefined)).toBe(true)
  expect(sameField('treeSpacingCm', 701, undefined)).toBe(false)
  const value = { treeSpacingCm: 700, name: null }
  expect(canonicalValue(value)).toEqual({})
  expect(canonicalValue({ value })).toEqual({ value: { treeSpacingCm: 700 } })
})

test('a shape is named by its slot, a ground band by its surface', () => {
  expect(slotLabel('osmGolf.greens')).toBe('Green')
  expect(slotLabel('groundBands', { surface: 'native_desert_scrub' })).toBe('Desert')
  expect(slotLabel('groundBands', { surface: 'native_grass' })).toBe('Deep rough')
  expect(slotLabel('groundBands', { surface: 'meadow' })).toBe('Course ground')
  expect(slotLabel('constructor')).toBeUndefined()
})

test('settings read with their units and what the course has without them', () => {
  expect(settingValueText('collars.widthM', 0.6096)).toBe('0.61 m')
  expect(settingValueText('bunkers.lipCm', 90)).toBe('90 cm')
  expect(settingValueText('bunkers.style', 'links')).toBe('Links pot')
  expect(settingValueText('shape.name', 'links')).toBe('links')
  expect(newSettingText({ key: 'bunkers.lipCm', value: 12 })).toBe('12')
  expect(settingLabel({ key: 'bunkers.style', value: 'links', shape: 'b' })).toBe(
    'Bunker style, for one shape',
  )

  for (const key of groundSettingColumns.keys())
    expect(settingLabel({ key, value: 1 })).not.toBe(key)

  const lip: GroundSetting = { key: 'bunkers.lipCm', value: 20 }
  expect(defaultSettingText([lip], 'bunkers.lipCm')).toBe('(default 12 cm)')
  expect(currentSettingText([lip], 'bunkers.lipCm')).toBe('20 cm')
  expect(currentSettingText([lip], 'bunkers.lipCm', 'b')).toBe("(course's 20 cm)")
  expect(currentSettingText([], 'paths.surface')).toBe('(default)')
  expect(currentSettingText([], 'shape.name', 'b')).toBe('(none)')
  expect(currentSettingText([], 'ground.paintRank', 'b')).toBe('0')
})

test('a changed value gives a line for each field, tag and node width', () => {
  const before = {
    surface: 'steps',
    point: [0, 0],
    widthsM: [2, null],
    tags: { building: 'yes', 'roof:angle': '30' },
    roofFaces: [1],
  }
  const after = {
    surface: 'asphalt',
    point: [3, 0],
    widthsM: [2, 2.5],
    tags: { building: 'yes', 'roof:angle': '30', 'roof:shape': 'hipped' },
    treeSpacingCm: 800,
  }
  expect(fieldDiffs(before, after, 'osmCtx.roadLines')).toEqual([
    'Step type: Concrete → Asphalt',
    'Moved 3 m east',
    'Width at node 2: (default) → 2.5 m',
    'Roof: (none) → Hipped',
    'Tree spacing: (default 7 m) → 8 m',
  ])
  const widened = fieldDiffs({}, { widthsM: [5, 5, 5] }, 'osmCtx.waterwayLines')
  expect(widened).toEqual(['Width: (default) → 5 m'])
  const bench = (yaw: string, scale: string) => ({ tags: { yaw, scale } })
  expect(
    fieldDiffs(bench('45', '1'), bench('37.41999816894531', '1.2000000476837158'), ''),
  ).toEqual(['Turned: 45° → 37.42°', 'Size: 1× → 1.2×'])
  const picture = { center: [8.9, 49.1], widthM: 1000, rotationDeg: 0 }
  const placed = { center: [8.9, 49.2], widthM: 900, rotationDeg: 5 }
  expect(fieldDiffs(picture, placed, 'referenceImages')).toEqual([
    'Moved',
    'Width: 1000 m → 900 m',
    'Turned: 0° → 5°',
  ])
  expect(fieldLabel('paintRank', 'groundBands')).toBe('Paint Rank')
  expect(fieldLabel('kind', 'osmCtx.bridges')).toBe('Bridge type')
})

test.each([
  ['family: pine , cedar,', 'pine, cedar family'],
  ['mix:Tree_Red_Oak;Tree_Bur_Oak=2', 'own mix of 2'],
  ['mix:Tree_Red_Oak=2', 'Red Oak'],
  ['mix:Tree_Unknown', 'own mix, empty'],
  ['exact:Tree_Red_Oak_01_B', 'Red Oak'],
  ['something else', 'something else'],
])('the tree type %s reads "%s"', (treeType, words) => {
  expect(treeTypeText(treeType)).toBe(words)
})
