import { expect, test } from 'vitest'
import {
  addClubChange,
  cardDraftKey,
  cardHoleCount,
  missingHoleNumbers,
  newHoleNumber,
  parseNewYardageRef,
} from './card-draft-keys'

const card = (count: number) => ({
  holes: Array.from({ length: count }, (_, index) => ({ number: index + 1 })),
})

test.each([
  { holes: 9, backNineAdded: false, count: 9, missing: '' },
  { holes: 9, backNineAdded: true, count: 18, missing: '10,11,12,13,14,15,16,17,18' },
  { holes: 16, backNineAdded: false, count: 18, missing: '17,18' },
  { holes: 27, backNineAdded: false, count: 27, missing: '' },
])('a card of $holes holes counts $count', ({ holes, backNineAdded, count, missing }) => {
  expect(cardHoleCount(card(holes), backNineAdded)).toBe(count)
  expect(missingHoleNumbers(card(holes), backNineAdded).join()).toBe(missing)
})

test('row ids of what is not on file yet are read back', () => {
  expect(parseNewYardageRef('newyd:t1/h2')).toEqual({ teeId: 't1', holeId: 'h2' })
  expect(parseNewYardageRef('newyd:t1')).toBeNull()
  expect([newHoleNumber('newhole:12'), newHoleNumber('newhole:x'), newHoleNumber('7')]).toEqual([
    12, 0, 0,
  ])
})

test('a new club needs a name', () => {
  const editedCells = (name: string) => {
    const draft = { table: 'clubs', rowId: 'new-club', field: 'name', value: name }
    return new Map([[cardDraftKey(draft), draft]])
  }
  expect(addClubChange(editedCells(' A '))).toBeNull()
  expect(addClubChange(editedCells(' Old Quarry '))).toEqual({
    op: 'addClub',
    name: 'Old Quarry',
    address: null,
    cityId: null,
  })
})
