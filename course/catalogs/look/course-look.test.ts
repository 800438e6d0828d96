/*
 * Checks which keys and texts a course's look accepts, along with the parts that build on it: tree
 * mixes, pin flag presets and asset references. House presets by course name and the turf test for
 * desert shrubs are covered as well. Keys made from presets are passed back through
 * isValidLookValue, so a preset can't hold a value that the look would refuse.
 */
import { expect, test } from 'vitest'
import type { PlanePoint } from '../../geometry/point-in-ring'
import { housePresetFor } from '../buildings/house-preset'
import { onTurfTest, type TurfFeature } from '../surfaces/turf-test'
import { isLookField, isValidLookValue, lookChoicesFor, lookTreeMix } from './course-look'
import {
  assetIdOf,
  assetRefOf,
  pinFlagLookKeys,
  pinFlagPresetOf,
  pinFlagPresets,
} from './pin-flag-look'

/**
 * The letters in it let the tests tell upper case from lower case.
 */
const id = '0a1b2c3d-0000-4000-8000-00000000abcd'

// Values are matched as exact texts for most keys, so '0.050' fails where '0.05' passes. The
// refused lists are unknown[] because 0.05 as a number must fail too. Pin flag scales are looser:
// '4.0' passes.
test.each<[key: string, taken: string[], refused: unknown[]]>([
  ['surfaceDryness:green', ['0', '0.05', '0.15', '1'], ['0.050', '.05', '0.07', '-0.05', 0.05]],
  ['surfaceWarmth:rough', ['-1', '-0.35', '0', '1'], ['-0', '1.05', '']],
  ['surfaceLook:green', ['concrete'], ['fringe', 'constructor']],
  ['surfaceLook:fringe', ['green'], ['']],
  ['surfaceType:sand', ['crushedShell'], ['greySilt']],
  ['surfaceType:desert', ['greySilt'], ['golden']],
  ['rockStyle', ['redSandstone'], ['']],
  ['ground', ['desert'], ['links']],
  ['treePreset', ['greatBasin'], ['', 'constructor']],
  ['housePreset', ['mountain'], ['rockies']],
  ['pinFlag:patternScale', ['1', '16', '4.0'], ['16.5', '17', '0', '+4', '4e0', '']],
  ['pinFlag:logoSize', ['0.1', '0.55', '1'], ['0.05', '1.01', '.5']],
  ['pinFlag:frontColor', ['#e0261f', '#E0261F'], ['e0261f', '#e0261', '#e0261f\n']],
  ['pinFlag:paintedCupRim', ['true', 'false'], ['yes', '']],
  [
    'pinFlag:logo',
    ['', `asset:${id}`, `${id}/pin-logos/${id}.png`],
    [`asset:${id.toUpperCase()}`, `${id}/pin-logos/../${id}.png`, id],
  ],
  ['teeMarker', ['log', 'pine'], ['', 'cone']],
  [`teeMarker:${id.toUpperCase()}`, ['', 'ball'], ['cone']],
  ['treeMix', ['', 'mix:Tree_Red_Oak=2'], ['mix:Tree_Red_Oak=1', 'family:oak', 'mix:', 'mix:Oak']],
])('%s takes only its own values', (key, taken, refused) => {
  expect(isLookField(key)).toBe(true)
  // Filtering leaves the wrong values in the failure message instead of a bare true or false.
  expect(taken.filter(value => !isValidLookValue(key, value))).toEqual([])
  expect(refused.filter(value => isValidLookValue(key, value))).toEqual([])
})

test('other keys are refused', () => {
  const keys = [
    'surfaceDryness:fringe',
    'surfaceLook:water',
    'pinFlag:constructor',
    'teeMarker:1',
    'constructor',
    '',
    7,
  ]
  // The 7 shows that a key of another type is refused without throwing.
  expect(keys.filter(isLookField)).toEqual([])
  expect(isValidLookValue('teeMarker:1', '')).toBe(false)
  // From -1 to 1 in steps of 0.05, both ends included: 20 + 1 + 20.
  expect(lookChoicesFor('surfaceWarmth:tee')).toHaveLength(41)
})

test('a course without a mix of its own has none', () => {
  // A weight of 1 is left out of the text, so the spelled-out '=1' below is not the writer's form
  // and counts as no mix.
  expect(lookTreeMix({ treeMix: 'mix:Tree_Red_Oak' })).toEqual([
    { species: 'Tree_Red_Oak', weight: 1 },
  ])
  expect([lookTreeMix({}), lookTreeMix({ treeMix: 'mix:Tree_Red_Oak=1' })]).toEqual([
    undefined,
    undefined,
  ])
})

test('a preset is found again from the keys it sets', () => {
  for (const preset of pinFlagPresets) {
    const keys = pinFlagLookKeys(preset.look)
    expect(Object.entries(keys).filter(([key, text]) => !isValidLookValue(key, text))).toEqual([])
    // This also needs the presets to differ from one another, or the search could return another
    // id.
    expect(pinFlagPresetOf(keys)).toBe(preset.id)
  }
  expect(pinFlagPresetOf({})).toBe('classic')
  // '4.0' and the upper-case colour still match, so presets are compared by meaning and not by
  // text.
  expect(pinFlagPresetOf({ 'pinFlag:patternScale': '4.0', 'pinFlag:flagColor': '#E0261F' })).toBe(
    'classic',
  )
  expect(pinFlagPresetOf({ 'pinFlag:stickStripes': '9' })).toBe('custom')
})

test('asset references keep ids in lower case', () => {
  // The id goes in as upper case and comes back as lower case.
  expect(assetIdOf(assetRefOf(id.toUpperCase()))).toBe(id)
  expect(assetIdOf('asset:1')).toBeNull()
})

test.each([
  ['Royal Links', 'north'],
  ['Austin, Texas', 'south'],
  ['Marbella, Spain', 'north'],
  ['Pebble Beach, California', 'mediterranean'],
  ['Kauai, Hawaii', 'gulf'],
])('the houses of %s are those of the %s', (name, preset) => {
  expect(housePresetFor(name)).toBe(preset)
})

test('desert shrubs stay off turf', () => {
  const square = (surface: string, from: number, to: number): TurfFeature => ({
    surface,
    points: [
      [from, from],
      [to, from],
      [to, to],
      [from, to],
    ],
  })
  // The desert square covers the green's upper corner.
  const features = [
    square('green', 0, 10),
    square('desert', 6, 14),
    square('fringe', 20, 30),
    { ...square('fairway', 40, 50), renderType: 'line' as const },
  ]
  // The result is null unless the mix holds a desert shrub with some weight, hence the assertion
  // here and the two null cases below.
  const onTurf = onTurfTest(features, [{ species: 'Tree_Saguaro', weight: 1 }])!
  const points: PlanePoint[] = [
    [3, 3],
    [8, 8],
    [12, 12],
    [25, 25],
    [45, 45],
  ]
  // In order: green alone, green under desert, desert alone, fringe, and a fairway that is drawn
  // as a line. The first alone counts as turf.
  expect(points.map(onTurf)).toEqual([true, false, false, false, false])
  expect(onTurfTest(features, [{ species: 'Tree_Saguaro', weight: 0 }])).toBeNull()
  expect(onTurfTest(features, [{ species: 'Tree_Red_Oak', weight: 1 }])).toBeNull()
})
