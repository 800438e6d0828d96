import { expect, test } from 'vitest'
import { ringArea } from '../../../../course/geometry/ring-area'
import type { Picture } from './pixel-regions'
import { floodTrace, maskFromPixels, sam2MaskBounds, traceSam2Mask } from './trace-region'

/** Each letter is a colour; a blank is transparent. */
const colours: Record<string, number[]> = {
  '#': [250, 250, 250, 255],
  '.': [20, 90, 20, 255],
  ' ': [0, 0, 0, 0],
}

const picture = (...rows: string[]): Picture => ({
  data: new Uint8ClampedArray(rows.flatMap(row => [...row].flatMap(letter => colours[letter]!))),
  width: rows[0]!.length,
  height: rows.length,
})

const place = { canvasSize: 100, offsetX: 0, offsetY: 0 }
const options = { tolerance: 60, simplifyMeters: 0, smoothIterations: 0 }

const bunker = picture(
  '..........',
  '..........',
  '..######..',
  '..######..',
  '..##.###..',
  '..######..',
  '..######..',
  '..........',
  '..........',
  '........  ',
)

test('a click in a bunker gives its outline in metres', () => {
  const traced = floodTrace(bunker, [50, 40], place, options)
  if (!traced.ok) throw new Error(traced.reason)
  expect(traced.regionPixels).toBe(29)
  const middle = traced.points.reduce((sum, [x]) => sum + x, 0) / traced.points.length
  expect(middle).toBeCloseTo(50, 0)
  expect(ringArea(traced.points)).toBeGreaterThan(800)
})

test.each([
  { at: [96, 50], reason: 'Click is outside the satellite overlay.' },
  { at: [90, 90], reason: 'Could not sample that pixel (transparent or out of bounds).' },
  {
    at: [50, 40],
    more: { minRegionPixels: 40 },
    reason: 'Region too small — try increasing tolerance.',
  },
  {
    at: [0, 80],
    more: { tolerance: 500 },
    reason: 'Region too large — lower the tolerance and click again.',
  },
] as const)('$reason', ({ at, reason, ...rest }) => {
  const more = 'more' in rest ? rest.more : {}
  expect(floodTrace(bunker, [...at], place, { ...options, ...more })).toEqual({ ok: false, reason })
})

test('cleaning closes the hole in the region', () => {
  const traced = floodTrace(bunker, [50, 40], place, { ...options, smoothIterations: 1 })
  expect(traced).toMatchObject({ ok: true, regionPixels: 30 })
})

test('a mask is read at the click, or where it has something nearby', () => {
  const mask = maskFromPixels(bunker)!
  expect(sam2MaskBounds(mask, [0.95, 0.3])).toEqual({ x0: 0.2, y0: 0.2, x1: 0.8, y1: 0.7 })
  const roi = { x0: 0.5, y0: 0.5, x1: 1, y1: 1 }
  const traced = traceSam2Mask(mask, [0.75, 0.7], place, 0, { roi })
  if (!traced.ok) throw new Error(traced.reason)
  for (const [x, y] of traced.points) {
    expect(x).toBeGreaterThan(60)
    expect(y).toBeLessThan(90)
  }
  expect(traceSam2Mask(null, [0, 0], place, 0)).toMatchObject({ ok: false })
})
