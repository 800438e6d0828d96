import { expect, test } from 'vitest'
import type { Ring } from '../../geometry/point'
import type { HoleLayout } from '../../layout/layout-document'
import { checkHolePlacements, holeListWords, stepToDo } from './hole-checks'

const square = (x: number, y: number, side: number): Ring => [
  [x, y],
  [x + side, y],
  [x + side, y + side],
  [x, y + side],
]

const hole = (number: number, tee: [number, number], ...pins: [number, number][]): HoleLayout => ({
  holeNumber: number,
  par: 4,
  handicapIndex: number,
  teeBoxes: [{ id: 't', type: 'teeBox', x: tee[0], y: tee[1] }],
  aimPoint: null,
  pins: pins.map(([x, y]) => ({ id: 'p', type: 'pin', x, y })),
})

//  tee ○ ──── fairway ──── green ⚑ (pin on the green, or a little beside it)
const greens = [square(300, 0, 20)]
const fairways = [square(100, 0, 100)]

test.each([
  { what: 'a pin on the green', par: 4, pin: [310, 10], green: true, fairway: true },
  { what: 'a pin just off it', par: 4, pin: [321.5, 10], green: true, fairway: true },
  { what: 'a pin beside it', par: 4, pin: [325, 10], green: false, fairway: true },
  { what: 'a line beside the fairway', par: 5, pin: [310, 600], green: false, fairway: false },
  { what: 'a par three', par: 3, pin: [310, 600], green: false, fairway: null },
] as const)('$what', ({ par, pin, green, fairway }) => {
  const layouts = [hole(1, [0, 10], [...pin])]
  const [check] = checkHolePlacements({ greens, fairways }, [{ number: 1, par }], layouts)
  expect(check).toEqual({ number: 1, par, placed: true, green, fairway })
})

test.each([
  [[7], 'Hole 7'],
  [[1, 2], 'Holes 1 and 2'],
  [[1, 2, 3, 5], 'Holes 1-3 and 5'],
  [[1, 4, 5, 6, 8], 'Holes 1, 4-6 and 8'],
])('%j reads %s', (numbers, words) => expect(holeListWords(numbers)).toBe(words))

test('a step names every hole that lacks something', () => {
  const card = [1, 5, 6, 7, 8, 9].map(number => ({
    number,
    par: number === 9 ? null : 4,
    yardages: number === 1 ? 0 : 3,
  }))
  expect(stepToDo('scorecard', card, [], 9)).toEqual({
    message: 'Holes 2-4 and 9 need their par.',
    holes: [2, 3, 4, 9],
  })
  expect(stepToDo('teeCard', card, [], 9)?.message).toBe('Hole 1 has no yardage from any tee.')
  expect(stepToDo('golf', card, [], 9)).toBeNull()

  const check = { number: 1, par: 4, placed: true, green: true, fairway: true }
  const checks = [
    { ...check, placed: false, green: null, fairway: null },
    { ...check, number: 2, green: false, fairway: false },
    { ...check, number: 3, fairway: false },
  ]
  expect(stepToDo('layout', card, checks, 9)).toEqual({
    message:
      "Hole 1 needs its tees and pins placed. Hole 2 has a pin that isn't on a green. Holes 2 and 3 have no fairway on their line of play.",
    holes: [1, 2, 3],
  })
})
