/*
 * Checks decodeTga on handwritten pictures of two by two pixels, and on a text that is no picture.
 */
import { expect, test } from 'vitest'
import { decodeTga } from './decode-tga'

const header = (kind: number, bits: number, order: number) => [
  ...[0, 0, kind, 0, 0, 0, 0, 0, 0, 0, 0, 0],
  ...[2, 0, 2, 0, bits, order],
]
const [red, green, blue, clear] = [
  [255, 0, 0, 255],
  [0, 255, 0, 255],
  [0, 0, 255, 255],
  [0, 0, 0, 0],
] as const

// In the second file 0x82 repeats one colour (0x82 & 127) + 1 = 3 times, and the 0 after that
// colour announces a single pixel stored as it is.
test.each([
  {
    name: 'rows from the bottom, blue first',
    file: [...header(2, 24, 0), 255, 0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 255],
    rows: [red, red, blue, green],
  },
  {
    name: 'packed runs from the top, with alpha',
    file: [...header(10, 32, 0x28), 0x82, 0, 0, 255, 255, 0, 0, 0, 0, 0],
    rows: [red, red, red, clear],
  },
])('$name', ({ file, rows }) => {
  expect([...decodeTga(Uint8Array.from(file))!.rgba]).toEqual(rows.flat())
})

test('a file that is no such picture is not taken for one', () => {
  expect(decodeTga(new TextEncoder().encode('<svg xmlns="http://www.w3.org/2000/svg"/>'))).toBe(
    undefined,
  )
})
