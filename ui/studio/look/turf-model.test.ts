import { expect, test } from 'vitest'
import { turfPreviewPixels } from './turf-model'

/** A patch of green with some contrast between its blades. */
const side = 32
const turf = Uint8ClampedArray.from({ length: 4 * side * side }, (_, index) => {
  const blade = (Math.floor(index / 4) * 7) % 40
  return [70 + blade, 110 + blade, 40 + blade, 200][index % 4]!
})

function meanOf(look: Partial<Parameters<typeof turfPreviewPixels>[3]>) {
  const pixels = turfPreviewPixels(turf, side, side, {
    dryness: 0,
    warmth: 0,
    cmPerPixel: 0.5,
    ...look,
  })
  const sums = [0, 0, 0]
  for (const [index, value] of pixels.entries()) if (index % 4 < 3) sums[index % 4]! += value
  const [red, green, blue] = sums.map(sum => sum / side / side) as [number, number, number]
  return { red, green, blue }
}

test('lush, neutral turf is the picture itself', () => {
  const pixels = turfPreviewPixels(turf, side, side, { dryness: 0, warmth: 0, cmPerPixel: 0.5 })
  const faults = pixels.filter((value, index) => Math.abs(value - turf[index]!) > 1)
  expect(faults).toHaveLength(0)
})

test('dry turf turns from green to straw, and warm turf from blue to yellow', () => {
  const lush = meanOf({})
  for (const kind of ['turf', 'blades', 'fescue'] as const) {
    const [half, dry] = [meanOf({ dryness: 0.5, kind }), meanOf({ dryness: 1, kind })]
    expect(half.red / half.green).toBeGreaterThan(lush.red / lush.green)
    expect(dry.red).toBeGreaterThan(dry.green)
  }
  const [cool, warm] = [meanOf({ warmth: -1 }), meanOf({ warmth: 1 })]
  expect(warm.red).toBeGreaterThan(lush.red)
  expect(cool.blue).toBeGreaterThan(lush.blue)
})
