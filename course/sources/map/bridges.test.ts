/*
 * Runs `bridgesFromLines` on one straight line of length 10 and checks the traced bridges. The
 * cases cover spans read from the `teskgolf:bridges` tag, lines that are bridges as a whole, and
 * the deck heights each part receives. Expected heights follow from samples 5 apart along the
 * line, interpolated again from where the span begins.
 */
import { expect, test } from 'vitest'
import type { Line } from '../../geometry/point'
import { bridgesFromLines } from './bridges'
import { plain } from './map-rows.fixture'

/**
 * The middle point shows that a part keeps the line's own points between its ends.
 */
const line: Line = [
  [0, 0],
  [5, 0],
  [10, 0],
]

const bridgesOf = (tags: Record<string, string>, isTaggedBridge = false) =>
  bridgesFromLines([{ points: line, kind: 'path_bridge', isTaggedBridge, tags }], plain)

test('a span is the same from either end, with its own part of the deck', () => {
  // The heights 1, 2 and 3 stand at 0, 5 and 10. The span from 2 to 8 is sampled at 2, 7 and 8,
  // which gives 1.4, 2.4 and 2.6.
  const tags = { 'teskgolf:deck': '1;2;3' }
  const [bridge] = bridgesOf({ ...tags, 'teskgolf:bridges': '2,1,8,0,wood' })
  expect(bridge).toMatchObject({
    origin: 'synth',
    fromM: 2,
    toM: 8,
    points: [
      [2, 0],
      [5, 0],
      [8, 0],
    ],
    tags: { 'teskgolf:deck': '1.4;2.4;2.6', material: 'wood' },
  })
  const [reversed] = bridgesOf({ ...tags, 'teskgolf:bridges': '8,0,2,1,wood' })
  expect(reversed?.points).toEqual(bridge?.points)
})

test('spans that lie off the line or cannot be read are passed over', () => {
  // In order: an end 3.5 off the line, no length, a word for a number, a blank field, too few
  // fields, and last a good span over the whole line.
  const spans = '2,3.5,8,0;2,0,2,0;a,0,8,0;2,,8,0;1,0;0,0,10,0'
  expect(bridgesOf({ 'teskgolf:bridges': spans }).map(({ points }) => points)).toEqual([line])
})

test('a tagged bridge is the whole line, whatever spans it has', () => {
  const tags = { 'teskgolf:bridges': '2,0,8,0', 'teskgolf:bridgeMaterial': 'steel' }
  expect(bridgesOf(tags, true)).toMatchObject([
    { origin: 'tagged', fromM: 0, toM: 10, points: line, tags: { material: 'steel' } },
  ])
})

test('missing deck heights are bridged from their neighbours', () => {
  const deckOf = (deck: string) =>
    bridgesOf({ 'teskgolf:deck': deck, 'teskgolf:bridges': '1,0,9,0' })[0]?.tags?.['teskgolf:deck']
  // The span from 1 to 9 is sampled at 1, 6 and 9. With the middle height missing, the slope runs
  // from 1 to 3 over 10, so 6 gives 2.2.
  expect(deckOf('1;;3')).toBe('1.2;2.2;2.8')
  expect(deckOf(';4;')).toBe('4;4;4')
  expect(deckOf('1;-2;3'), 'an invalid deck stays as it is').toBe('1;-2;3')
})
