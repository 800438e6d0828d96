// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { addCourseSteps, courseSteps } from '../../../course/draft/steps/studio-steps'
import { openStepId, readProgress } from './guided-progress'

const steps = addCourseSteps(false, false)

test.each([
  { done: ['find', 'club'], asked: 'teeCard', opens: 'terrain' },
  { done: ['find', 'club'], asked: 'find', opens: 'find' },
  { done: ['club'], asked: 'club', opens: 'find' },
  { done: [], asked: undefined, opens: 'find' },
  { done: steps.map(({ id }) => id), asked: 'scorecard', opens: 'scorecard' },
  { done: steps.map(({ id }) => id), asked: 'golf', opens: 'teeCard' },
] as const)('with $done done, $asked opens $opens', ({ done, asked, opens }) => {
  const walk = { steps, progress: new Set<string>(done), sequential: true }
  expect(openStepId(walk, asked)).toBe(opens)
})

test('any step of a listed course opens, also under an old name', () => {
  const listed = courseSteps({ isPracticeFacility: true, isUserBuilt: false })
  const walk = { steps: listed, progress: new Set<string>(), sequential: false }
  expect(['greens', 'look', 'scorecard'].map(id => openStepId(walk, id))).toEqual([
    'golf',
    'look',
    'club',
  ])
})

test.each([
  { stored: '{"footprint":"done","find":"done","club":"begun"}', done: ['terrain', 'find'] },
  { stored: '{"find":', done: [] },
  { stored: 'null', done: [] },
])('progress kept as $stored', ({ stored, done }) => {
  localStorage.setItem('guided-editor:new-course', stored)
  expect([...readProgress('new-course')]).toEqual(done)
})
