import { expect, test } from 'vitest'
import { isLowGround, isLowGroundOrSand, sortRingsByPaintOrder } from './paint-order'

const square = (surface: string, side: number) => ({
  surface,
  points: [
    [0, 0],
    [0, side],
    [side, side],
    [side, 0],
  ] as [number, number][],
})

test('the ground under the turf, with surfaces that have no order of their own', () => {
  expect(['semi_rough', 'dune', 'ocean', 'constructor'].every(isLowGround)).toBe(true)
  expect(['fairway', 'cart_path', 'sand'].some(isLowGround)).toBe(false)
  expect(isLowGroundOrSand('sand')).toBe(true)
})

test('rings are painted by order, then the larger first, then as given', () => {
  const green = square('green', 5)
  const small = square('rough', 10)
  const large = square('rough', 20)
  const twin = square('rough', 10)
  const rings = [green, small, large, twin]
  const sorted = sortRingsByPaintOrder(rings)
  expect(sorted).toEqual([large, small, twin, green])
  expect(sorted[1]).toBe(small)
  expect(rings[0]).toBe(green)
})
