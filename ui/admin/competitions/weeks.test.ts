import { expect, test } from 'vitest'
import { endOfDayUtc, isGraceOver, nextMondayUtc, utcWeekWindow } from './weeks'

test.each([
  ['2026-01-05T10:00:00Z', '2026-01-12'], // a Monday leads to the next one
  ['2026-01-07T23:59:59Z', '2026-01-12'],
  ['2026-01-11T23:30:00Z', '2026-01-12'],
  ['2026-01-12T00:00:00Z', '2026-01-19'],
  ['2026-12-31T12:00:00Z', '2027-01-04'],
])('after %s the next week starts on %s', (now, monday) => {
  expect(nextMondayUtc(Date.parse(now))).toBe(monday)
})

test('a week ends with the last second of its seventh day, whatever day it starts on', () => {
  expect(utcWeekWindow('2026-01-12')).toEqual({
    opensAt: '2026-01-12T00:00:00.000Z',
    closesAt: '2026-01-18T23:59:59.000Z',
  })
  expect(utcWeekWindow('2026-01-13').closesAt).toBe('2026-01-19T23:59:59.000Z')
  expect(endOfDayUtc('2026-01-18')).toBe('2026-01-18T23:59:59.000Z')
  expect(() => utcWeekWindow('')).toThrow('Pick a date.')
})

test('six hours after the close the last rounds must be in', () => {
  const closesAt = '2026-01-18T23:59:59.000Z'
  const after = (hours: number) => Date.parse(closesAt) + hours * 3_600_000
  expect([5, 6, 6.01].map(hours => isGraceOver(closesAt, after(hours)))).toEqual([
    false,
    false,
    true,
  ])
})
