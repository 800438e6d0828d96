/*
 * Checks the writer and the reader of the dig profile attribute against the same defaults. The
 * writer leaves out what equals the surface's default and the reader puts it back, so the round
 * trip only holds while both use the same kind.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { type DigProfile, digProfileDefaults, digProfileFields } from './dig-profile'
import { digProfileAttribute, readDigProfileAttribute } from './dig-profile-attribute'

const asIs = (text: string) => text
const { bunker, lake } = digProfileDefaults

test('only what differs from the surface is written, under the names the game reads', () => {
  expect(digProfileAttribute({ ...bunker, lipWidthCm: 20 }, 'sand', asIs)).toBe(
    ' data-dig-profile="{"LipWidthCm":20}"',
  )
  expect(digProfileAttribute(bunker, 'sand', asIs)).toBe('')
  expect(digProfileAttribute({ ...bunker, lipWidthCm: 20 }, 'fairway', asIs)).toBe('')
  expect(digProfileAttribute({ ...bunker, lipWidthCm: Number.NaN }, 'sand', asIs)).toBe('')
})

test('any profile survives the trip through the drawing', () => {
  // Tenths between -100 and 100 are finite and come back from JSON as the same number, so
  // `toEqual` needs no tolerance.
  const number = fc.integer({ min: -1000, max: 1000 }).map(value => value / 10)
  const profiles = fc.record(
    Object.fromEntries(digProfileFields.map(({ key }) => [key, number])),
  ) as fc.Arbitrary<DigProfile>
  fc.assert(
    fc.property(profiles, profile => {
      const written = digProfileAttribute(profile, 'lake', asIs)
      const value = written.slice(' data-dig-profile="'.length, -1)
      expect(readDigProfileAttribute(value, 'lake')).toEqual(profile)
    }),
  )
})

test('a partial attribute is filled up, a damaged one ignored', () => {
  // The text "3" is not a number, so the lip drop stays at the lake's 8.4.
  expect(readDigProfileAttribute('{"FloorDepthCm":90,"LipDropCm":"3"}', 'lake')).toEqual({
    ...lake,
    floorDepthCm: 90,
  })
  for (const value of ['', '{', 'null', '[1]', '{"LipDropCm":"3"}']) {
    expect(readDigProfileAttribute(value, 'lake')).toBeUndefined()
  }
})
