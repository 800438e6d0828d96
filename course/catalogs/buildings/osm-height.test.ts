import { expect, test } from 'vitest'
import { parseOsmHeight } from './osm-height'

test.each([
  ['12', 12],
  [' 12,5 M ', 12.5],
  ['-3', -3],
  ['30 ft', 9.144],
  [`6' 2"`, 1.8796],
  ["6'2''", 1.8796],
  ['6 feet 2 inches', 1.8796],
  ['10;12', 10],
])('a height of %s', (text, metres) => {
  expect(parseOsmHeight(text)).toBeCloseTo(metres, 9)
})

test.each(['', '12 m;15 m', "6' 2", 'approximately 10', '1,234.5', '.5', '-6 ft'])(
  '"%s" is no height',
  text => {
    expect(parseOsmHeight(text)).toBeUndefined()
  },
)
