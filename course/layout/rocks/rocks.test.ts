import { expect, test } from 'vitest'
import type { Ring } from '../../geometry/point'
import type { CanvasRock } from '../../sources/trace/canvas-rock'
import { randomRockSize } from './random-rock-size'
import { placeableRocks, pruneGeneratedRocks, thinGeneratedRocks } from './rock-placement'
import { writeRocksFile } from './rocks-file'

const rock = (x: number, y: number, more: Partial<CanvasRock> = {}): CanvasRock => ({
  x,
  y,
  diameterM: 1,
  heightM: 0.5,
  yawDeg: 0,
  source: 'generated',
  ...more,
})

const square: Ring = [
  [100, 100],
  [120, 100],
  [120, 120],
  [100, 120],
]
const green = { surface: 'green', points: square }
const road = {
  surface: 'road',
  renderType: 'line' as const,
  strokeWidth: 4,
  points: [
    [0, 200],
    [300, 200],
  ] as Ring,
}

test.each([
  { where: 'on a green', x: 110, y: 110, stays: false },
  { where: 'just beside a green', x: 121.4, y: 110, stays: false },
  { where: 'a step from a green', x: 121.6, y: 110, stays: true },
  { where: 'touching a house', shape: 'houses', x: 120.4, y: 110, stays: false },
  { where: 'beside a house', shape: 'houses', x: 120.6, y: 110, stays: true },
  { where: 'in the rough', shape: 'rough', x: 110, y: 110, stays: true },
  { where: 'on the verge of a road', x: 150, y: 203.4, stays: false },
  { where: 'off a road', x: 150, y: 203.6, stays: true },
])('a generated rock $where stays: $stays', ({ shape = 'green', x, y, stays }) => {
  const features = [{ ...green, surface: shape }, road]
  expect(pruneGeneratedRocks([rock(x, y)], features)).toHaveLength(stays ? 1 : 0)
  const placed = rock(x, y, { source: 'player' })
  expect(pruneGeneratedRocks([placed], features)).toEqual([placed])
})

test('thins rocks far from play to about the budget, the same ones every time', () => {
  const near = Array.from({ length: 500 }, (_, index) => rock(125 + (index % 40), 105 + index / 50))
  const far = Array.from({ length: 30_000 }, (_, index) =>
    rock(400 + (index % 200) * 3, 400 + Math.floor(index / 200) * 3),
  )
  const rocks = [...far, ...near]
  const kept = placeableRocks(rocks, [green])
  expect(kept.slice(-500)).toEqual(near)
  expect(Math.abs(kept.length - 500 - 20_000)).toBeLessThan(500)
  expect(placeableRocks([...rocks].reverse(), [green]).reverse()).toEqual(kept)
  expect(thinGeneratedRocks(rocks, [road], 10, 1), 'a course without play').toEqual(rocks)
})

test('writes rocks for the game', () => {
  const plain = rock(1.005, 2.346, { yawDeg: 12.34 })
  const named = rock(3, 4, { kind: 'wall', lengthM: 2.5, id: 'r1', source: 'player' })
  expect(writeRocksFile([plain, named], 1500)).toBe(
    '{"version":2,"canvasSize":1500,"rocks":[[1,2.35,1,0.5,12.3,"generated","boulder",0],' +
      '[3,4,1,0.5,0,"player","wall",2.5,"r1"]]}',
  )
})

test('rocks without a chosen size measure half a metre to two metres', () => {
  expect(randomRockSize(0, 0)).toEqual({ diameterM: 0.5, heightM: 0.23 })
  expect(randomRockSize(1, 1)).toEqual({ diameterM: 2, heightM: 1.5 })
})
