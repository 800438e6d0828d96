/*
 * Checks that tee pad moves are left out of a change list, and that hole values are compared
 * without their numbering.
 */
import { expect, test } from 'vitest'
import { sameHoleButNumber, withoutTeePadMoves } from './untold-edits'

test('moved tee pads are left out of a list of changes', () => {
  const move = { op: 'add', value: { key: 'teePad.moved', value: true, shape: 'p1' } }
  const removal = { op: 'remove' }
  const list = { op: 'unit', value: [move] }
  const others = [removal, list]
  expect(withoutTeePadMoves([removal, move, list])).toEqual(others)
  // `toBe` asks for the very same array, not an equal copy.
  expect(withoutTeePadMoves(others)).toBe(others)
})

test('a renumbered hole is told from a changed one', () => {
  const hole = { par: 4, number: 3 }
  expect(sameHoleButNumber(hole, { par: 4, number: 5, numberedByPlayer: true })).toBe(true)
  expect(sameHoleButNumber(hole, { par: 5, number: 3 })).toBe(false)
  // Without the plain object check both would give the text '{}' and count as the same hole.
  expect(sameHoleButNumber({}, [])).toBe(false)
})
