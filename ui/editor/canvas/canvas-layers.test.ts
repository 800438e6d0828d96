/*
 * Checks choices that come before drawing: how much detail a shape gets, whether a list of shapes
 * counts as the same, and which imagery tiles serve a box. The cases call the functions directly
 * with small made-up records.
 */
import { expect, test } from 'vitest'
import type { Point } from '../../../course/geometry/point'
import type { ImageryTile } from '../../map/canvas-assets'
import { shape, square } from '../shapes.fixture'
import { levelOfDetail } from './level-of-detail'
import { shapeBounds } from './shape-bounds'
import { sameFeatureList } from './shape-layer'
import { tileRotation, tilesInBox, tileZoomFor } from './tile-index'

test.each([
  { surface: 'houses', size: 5, detail: 'block' },
  { surface: 'houses', size: 5, selected: true, detail: 'full' },
  { surface: 'houses', size: 1, detail: 'hidden' },
  { surface: 'trees', size: 5, detail: 'full' },
  { surface: 'fairway', size: 1, detail: 'full' },
])('$surface of $size pixels: $detail', ({ surface, size, selected = false, detail }) => {
  const one = shape('a', { surface, points: square(size) })
  expect(levelOfDetail(one, shapeBounds(one), 1, selected, 0)).toBe(detail)
})

test('a shape under the hand may change without the others being drawn anew', () => {
  const [a, b] = [shape('a'), shape('b')]
  const moved = { ...a, points: square(20) }
  // The set names the shapes whose change may be overlooked. It does not excuse a new order, as
  // the last case shows.
  expect(sameFeatureList([a, b], [moved, b], new Set(['a']))).toBe(true)
  expect(sameFeatureList([a, b], [moved, b], new Set())).toBe(false)
  expect(sameFeatureList([a, b], [b, moved], new Set(['a']))).toBe(false)
})

//  Level 1: one tile of 512 m. Level 2: four tiles of 256 m.
const tile = (zoom: number, [x, y]: Point): ImageryTile => {
  const side = 1024 / 2 ** zoom
  return { url: `${zoom}/${x}/${y}`, zoom, affine: [x * side, y * side, side, 0, 0, side] }
}
const quarters: Point[] = [
  [0, 0],
  [1, 0],
  [0, 1],
  [1, 1],
]
/**
 * The coarse tile stands last on purpose, so coarse-first results cannot come from the input
 * order.
 */
const tiles = [...quarters.map(at => tile(2, at)), tile(1, [0, 0])]

test('the tiles of a place come coarse first, as fine as the screen can show', () => {
  // The box lies in the quarter that runs from 256 to 512 both ways.
  const box = { minX: 300, minY: 300, maxX: 310, maxY: 310 }
  const urls = (metresPerPixel: number, offset?: { x: number; y: number }) =>
    tilesInBox(tiles, box, metresPerPixel, offset).map(({ url }) => url)
  expect([0.1, 2, 2.1, 9].map(metres => tileZoomFor(tiles, metres))).toEqual([2, 2, 1, 1])
  expect(urls(1)).toEqual(['1/0/0', '2/1/1'])
  expect(urls(4)).toEqual(['1/0/0'])
  // The offset moves the tiles, not the box: shifted by 100, tile 2/0/1 covers x from 100 to 356
  // and so takes in 300 to 310.
  expect(urls(1, { x: 100, y: 0 })).toEqual(['1/0/0', '2/0/1'])
  expect(tileRotation(tiles)).toBe(0)
})
