import { expect, test } from 'vitest'
import { seededRandom } from './seeded-random'

// The published generator's own first numbers: stored courses depend on them.
test('the sequence of a seed never changes', () => {
  const draw = seededRandom(1)
  expect([draw(), draw(), draw()].map(value => value * 2 ** 32)).toEqual([
    2693262067, 11749833, 2265367787,
  ])
  expect(seededRandom(2 ** 32 + 1)()).toBe(seededRandom(1)())
})
