import { expect, test } from 'vitest'
import {
  addCourseSteps,
  courseSteps,
  guideSteps,
  legacyStepIds,
  stepById,
  stepLayerKinds,
} from './studio-steps'

const ids = (steps: { id: string }[]) => steps.map(({ id }) => id).join(' ')

test('a practice facility that its player built has its own list of steps', () => {
  const steps = courseSteps({ isPracticeFacility: true, isUserBuilt: true })
  expect(ids(steps)).toBe(
    'club terrain align golf landcover trees houses roads layout look unrealImport unrealExport unrealPublish',
  )
  expect(steps[8]?.label).toBe('Tees and targets')
})

test('every kind of shape and every old step leads to one that exists', () => {
  const kinds = guideSteps.map(step => stepLayerKinds(step).length)
  expect(kinds).toEqual([0, 0, 0, 0, 0, 11, 1, 1, 2, 1, 0, 0])
  expect([...legacyStepIds.values()].every(id => stepById(id))).toBe(true)
  expect(legacyStepIds.size).toBe(17)
})

test('adding a course ends with how to add it', () => {
  expect(ids(addCourseSteps(false, false))).toBe('find club terrain scorecard teeCard')
  expect(addCourseSteps(true, true).at(-1)?.instruction).toBe(
    "Tap the facility's middle and size its square round it. Then choose Add this practice facility.",
  )
})
