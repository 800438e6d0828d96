/*
 * Pins down the texts and pars that the settings helpers give, above all for input at the edges:
 * unknown values, missing values and hours outside one day. Each helper is a plain function, so
 * the tests need no setup.
 */
import { expect, test } from 'vitest'
import { holeParForTee } from './card-looks'
import {
  formatAndScoring,
  GreenFirmness,
  gimmeRadiusLabel,
  humanizeValue,
  valuesWithoutCustom,
  WindSpeed,
} from './game-settings'
import { handicapExclusionText, handicapStatusText } from './handicap-texts'
import { formatTimeOfDay } from './time-of-day'

test('settings read as words, also those this launcher does not know', () => {
  expect(humanizeValue('frontMiddleBackRotation')).toBe('Front Middle Back Rotation')
  // `constructor` exists on every plain object, so a lookup by property would return a function
  // here instead of the text.
  expect(gimmeRadiusLabel('sevenFeet')).toBe('sevenFeet')
  expect(gimmeRadiusLabel('constructor')).toBe('constructor')
  expect(formatAndScoring('bestBall', null)).toBe('Best Ball')
  expect(formatAndScoring(undefined, 'matchPlay')).toBe('Match')
  expect(valuesWithoutCustom(WindSpeed)).toHaveLength(6)
  expect(valuesWithoutCustom(GreenFirmness)).toHaveLength(4)
})

// 11.999 hours are 719.94 minutes, which round to 720 and so cross into PM.
test.each([
  [0, '12:00 AM'],
  [13.5, '1:30 PM'],
  [24, '12:00 AM'],
  [-1, '11:00 PM'],
  [11.999, '12:00 PM'],
  [Number.NaN, '--'],
])('%s hours read %s', (hours, text) => expect(formatTimeOfDay(hours)).toBe(text))

test('a round waiting for an index is pending, with its reason', () => {
  expect(handicapStatusText('awaitingIndex')).toBe('Pending')
  expect(handicapExclusionText('awaitingIndex')).toContain('54 holes')
  expect(handicapExclusionText('newReason')).toBe("This round doesn't count toward a handicap")
})

// `blue` matches `Blue` despite its case, and the 0 of `Red` falls back to the hole's par of 4.
test('the tee decides the par of a hole', () => {
  const hole = {
    par: 4,
    yardages: [
      { teeId: 'Blue', par: 5 },
      { teeId: 'Red', par: 0 },
    ],
  }
  const pars = ['blue', 'Red', 'Par 3 Random'].map(tee => holeParForTee(hole, tee))
  expect(pars).toEqual([5, 4, 3])
})
