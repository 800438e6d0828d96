/*
 * Checks the hole number and designator read from free-text refs, and the mark of short variants.
 */
import { expect, test } from 'vitest'
import { holeNumberOfRef, isShortVariantRef, parseHoleRef } from './hole-ref'

// "10 19" is accepted as hole 10 because the numbers lie nine apart; "Red 3 / 4" is ambiguous and
// gives neither number nor designator.
test.each([
  ['7', 7, null],
  ['Hole 5 North', 5, 'North'],
  ['#12', 12, null],
  ['H7', 7, null],
  ['No. 7', 7, null],
  ['Nº 7', 7, null],
  ['Loch 7', 7, null],
  ['Grün 7', 7, null],
  ['3rd', 3, null],
  ['5e', 5, null],
  ['5ème', 5, null],
  ['9k', 9, null],
  ['12b', 12, null],
  ['1/10', 1, null],
  ['10 19', 10, null],
  ['3 3', 3, null],
  ['Blue Course Hole 3', 3, 'Blue Course'],
  ['Red 5', 5, 'Red'],
  ['Löcher Süd 5', 5, 'Löcher Süd'],
  ['Par 4, 350 yds, Hole 7', 7, null],
  ['18 holes', 18, null],
  ['18 Löcher, Bahn 4', 4, null],
  ['Red 3 / 4', null, null],
  ['Hole 5 of the very old western course', 5, null],
  ['0', null, null],
  ['100', null, null],
  ['  ', null, null],
  [undefined, null, null],
])('"%s" is hole %s with designator %s', (text, number, designator) => {
  expect(parseHoleRef(text)).toEqual({ number, designator })
})

test('a length alone is no hole, and only "k" marks a short variant', () => {
  // Removing the length would leave no digit, so the text is kept, and 350 then fails the limit of
  // 99.
  expect(holeNumberOfRef('350 yds')).toBeNull()
  expect(['9k', ' 12 K ', '9 km', 'k'].map(isShortVariantRef)).toEqual([true, true, false, false])
})
