/*
 * Checks the pooled crown curves in two ways: against the real survey tables, where expected
 * numbers shift whenever survey data is edited, and against small made-up surveys whose averages
 * can be worked out by hand.
 */
import { expect, test } from 'vitest'
import { crownAtHeight, poolCrownSurveys, pooledCrownTable } from './crown-model'
import type { CrownSurvey } from './crown-surveys'

const rounded = (values: number[]) => values.map(value => Number(value.toFixed(3)))

test('surveys are pooled by their tree counts into a curve that never falls', () => {
  const mixed = pooledCrownTable('temperate_mixed')!
  expect(mixed.table.map(([height]) => height)).toEqual([4, 8, 12, 16, 20, 24, 28, 32])
  // At 32 m the only survey has 13.96, less than the 14.174 pooled at 28 m, so the wider value is
  // carried on.
  expect(rounded(mixed.table.map(([, crown]) => crown))).toEqual([
    4.174, 5.26, 5.949, 7.234, 9.075, 11.848, 14.174, 14.174,
  ])
  expect(mixed.spacingFactor).toBeCloseTo(0.7435, 4)
  // A factor of 0 still takes part, weighted by its 31220 trees, and pulls the mean down; only
  // null leaves a survey out.
  expect(pooledCrownTable('boreal_conifer')!.spacingFactor).toBeCloseTo(0.1635, 4)
  expect(pooledCrownTable('constructor')).toBeUndefined()
})

test('surveys without a factor or with a single row do not count', () => {
  const survey = (changes: Partial<CrownSurvey>): CrownSurvey => ({
    course: '',
    survey: '',
    table: [
      [4, 2, 1],
      [8, 5, 100],
    ],
    spacingFactor: 0.5,
    lidarTrees: 10,
    canopyCrowns: 0,
    ...changes,
  })
  const unused = [survey({ spacingFactor: null }), survey({ table: [[8, 50, 100]] })]
  expect(poolCrownSurveys(unused)).toBeUndefined()
  const larger = survey({
    table: [
      [4, 2, 1],
      [8, 6, 300],
    ],
  })
  // At 8 m the crown is (5 * 100 + 6 * 300) / 400 = 5.75.
  expect(poolCrownSurveys([...unused, survey({}), larger])).toEqual({
    table: [
      [4, 2],
      [8, 5.75],
    ],
    spacingFactor: 0.5,
    courses: 2,
  })
})

test('crowns lie on the line between two heights and level off at both ends', () => {
  const arid = pooledCrownTable('arid')!.table
  const mixed = pooledCrownTable('temperate_mixed')!.table
  const crowns = [crownAtHeight(arid, 2), crownAtHeight(arid, 50), crownAtHeight(mixed, 6)]
  // Six metres is halfway between the rows at 4 and 8, so the last crown is the mean of 4.174 and
  // 5.26.
  expect(rounded(crowns)).toEqual([4.711, 6.238, 4.717])
})
