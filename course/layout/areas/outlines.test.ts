/*
 * Tests the geometry behind drawn outlines (offset rings, streams moved into their ditches,
 * rounded or smooth shapes) along with the types given to buildings near tees and the provisional
 * ids. Small made-up shapes are used, so the expected numbers can be worked out by hand.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { offsetRing } from '../../geometry/offset-ring'
import type { Line, Ring } from '../../geometry/point'
import { centerLineInChannel } from '../holes/center-line-in-channel'
import { newLayerId, newSplineId } from '../provisional-ids'
import { assignClubhouseTypes } from './clubhouse-types'
import { outlineShape } from './outline-shape'

/**
 * The ring is open: its first corner is not repeated at the end.
 */
const rectangle = (x: number, y: number, width: number, height = width): Ring => [
  [x, y],
  [x + width, y],
  [x + width, y + height],
  [x, y + height],
]

describe('an offset ring', () => {
  test('grows and shrinks whichever way it runs', () => {
    const square = rectangle(0, 0, 10)
    expect(offsetRing(square, 1)).toEqual(rectangle(-1, -1, 12))
    expect(offsetRing(square, -1)).toEqual(rectangle(1, 1, 8))
    // The result keeps the direction of the ring it was given, hence the reversed expectation.
    expect(offsetRing(square.toReversed(), 1)).toEqual(rectangle(-1, -1, 12).reverse())
  })

  // The tip at x = 100 is so sharp that extending both offset edges until they meet would put it
  // about 20 further out. It may move by only 1, to 101, and the doubled corner must yield two
  // equal points so that indexes still match.
  test('cuts spikes short and keeps one point per point', () => {
    const spike: Ring = [
      [0, 0],
      [100, 5],
      [100, 5],
      [0, 10],
    ]
    const grown = offsetRing(spike, 1)!
    expect(grown).toHaveLength(4)
    expect(grown[1]![0]).toBeCloseTo(101)
    expect(grown[2]).toEqual(grown[1])
  })

  test('does not exist without an area', () => {
    expect(
      offsetRing(
        [
          [0, 0],
          [5, 0],
          [10, 0],
        ],
        1,
      ),
    ).toBeUndefined()
    const square = rectangle(0, 0, 10)
    // An offset this small hands back the same array, not a copy.
    expect(offsetRing(square, 1e-7)).toBe(square)
  })
})

describe('a stream beside its ditch', () => {
  // The ditch runs along y = 102: one metre deep, its flat bottom two metres wide.
  const ditch = {
    canvasSizeMeters: 200,
    // The height is 0 for y from 101 to 103 and rises to 1 at y = 100 - 1 and y = 105. The stream
    // at y = 100 thus starts on the bank, at (2 - 1) / 2 = 0.5.
    sample: (_x: number, y: number) => Math.min(1, Math.max(0, (Math.abs(y - 102) - 1) / 2)),
  }
  // 21 points from x = 60 to x = 140, so that point 10 lies at x = 100.
  const stream: Line = Array.from({ length: 21 }, (_, i) => [60 + i * 4, 100])

  test('moves onto the middle of the bottom, except at its ends', () => {
    const moved = centerLineInChannel(stream, ditch)
    expect(moved[0]).toEqual(stream[0])
    expect(moved.at(-1)).toEqual(stream.at(-1))
    expect(moved[10]![0]).toBe(100)
    expect(Math.abs(moved[10]![1] - 102)).toBeLessThanOrEqual(0.25)
  })

  test('stays where the ground is flat or ends', () => {
    // toBe asks for the very same array: a line with nothing to move is not copied.
    expect(centerLineInChannel(stream, { ...ditch, sample: () => 3 })).toBe(stream)
    // Near y = 10 the height is capped at 1, so no channel is to be found there.
    const atEdge = stream.map(([x]): [number, number] => [x, 10])
    expect(centerLineInChannel(atEdge, ditch)).toBe(atEdge)
  })
})

describe('buildings near the tees', () => {
  // The tee is centred on the origin and the buildings are squares centred on the x axis, so a
  // building's x is its distance from the middle of the tee.
  const tee = rectangle(-2, -2, 4)
  const typesOf = (buildings: { type: string; points: Ring }[], golf: Ring[] = []) =>
    assignClubhouseTypes(buildings, [tee], golf).map(({ type }) => type)
  const house = (x: number, size: number, type = 'house') => ({
    type,
    points: rectangle(x - size / 2, -size / 2, size),
  })

  // The house of width 30 at 170 is the largest but out of reach, so the one of width 18 wins.
  // With a golf ring inside that house the choice falls on the one of width 17. A clubhouse as far
  // off as 900 is enough to stop any promotion, and without tees nothing changes.
  test('the largest house in reach is the clubhouse, unless there is one', () => {
    const houses = [house(100, 17), house(120, 18), house(170, 30)]
    expect(typesOf(houses)).toEqual(['house', 'clubhouse', 'house'])
    expect(typesOf(houses, [rectangle(118, -2, 4)])).toEqual(['clubhouse', 'house', 'house'])
    expect(typesOf([...houses, house(900, 5, 'clubhouse')])[1]).toBe('house')
    expect(assignClubhouseTypes(houses, [])).toEqual(houses)
  })

  // The shed spans 16.5 to 23.5. A house starting at 45 leaves a gap of 21.5 and the shed becomes
  // the starter's; one starting at 30 leaves 6.5 and the shed stays with it.
  test('a small shed by a tee is the starter’s, unless it belongs to a house', () => {
    expect(typesOf([house(20, 7, 'shed'), house(50, 10)])).toEqual(['starter_shack', 'house'])
    expect(typesOf([house(20, 7, 'shed'), house(35, 10)])).toEqual(['shed', 'house'])
  })
})

test('an outline near a rectangle gets rounded corners, a triangle becomes smooth', () => {
  const nearRectangle: Ring = [
    [0, 0],
    [10, 0.3],
    [20, 0],
    [20, 10],
    [0, 10],
  ]
  // The second point is only 0.3 off the top edge, less than the tolerance of 0.5, so it is
  // dropped and four corners remain. Each becomes two points, with two controls for the rounded
  // corner and none for the straight side after it.
  const shape = outlineShape(nearRectangle, 0.5)
  expect(shape?.points).toHaveLength(8)
  expect(shape?.bezierControls.map(entry => entry.length)).toEqual([2, 0, 2, 0, 2, 0, 2, 0])
  expect(
    outlineShape(
      [
        [0, 0],
        [10, 0],
        [5, 9],
      ],
      0.5,
    )?.bezierControls,
  ).toHaveLength(3)
  expect(outlineShape(rectangle(0, 0, 10).slice(0, 2), 0.5)).toBeUndefined()
})

describe('provisional ids', () => {
  // Otherwise the frozen clock and the fixed random source would leak into later tests.
  afterEach(() => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  })

  test('never repeat within a millisecond, even when the random source stands still', () => {
    vi.useFakeTimers({ now: 1234 })
    vi.spyOn(Math, 'random').mockReturnValue(0.9999999)
    const ids = Array.from({ length: 2000 }, newSplineId)
    expect(new Set(ids).size).toBe(2000)
    // The first number is the highest there is; the next wraps round to 0 instead of repeating it.
    expect(ids.slice(0, 2)).toEqual(['spline-1234-1000000', 'spline-1234-0'])
    expect(newLayerId()).toBe('layer-1234-1000000')
  })
})
