import { expect, test } from 'vitest'
import { elapsedText, type JobProgress, jobElapsedMs, stepElapsedMs } from './job-progress'

const at = (time: string) => Date.parse(`2024-05-01T${time}Z`)
const iso = (time: string) => `2024-05-01T${time}Z`

const twoSteps: JobProgress = {
  startedAt: iso('09:59:00'),
  steps: [
    {
      id: 'fetch',
      label: 'Fetch',
      status: 'completed',
      startedAt: iso('10:00:00'),
      completedAt: iso('10:01:00'),
    },
    {
      id: 'build',
      label: 'Build',
      status: 'completed',
      startedAt: iso('10:00:30'),
      completedAt: iso('10:02:10'),
    },
  ],
}

test('the clock of a job runs from its start, then stands at what its steps took', () => {
  expect(elapsedText(jobElapsedMs(twoSteps, at('10:05:00'), false)!)).toBe('6m 00s')
  expect(elapsedText(jobElapsedMs(twoSteps, at('10:05:00'), true)!)).toBe('2m 10s')
  expect(elapsedText(jobElapsedMs(twoSteps, at('18:00:00'), true)!)).toBe('2m 10s')
})

test('unreadable times count as absent, and clocks that disagree never run backwards', () => {
  expect(jobElapsedMs({ startedAt: 'soon' }, at('10:00:00'), false)).toBeUndefined()
  expect(jobElapsedMs({ startedAt: iso('10:00:05') }, at('10:00:00'), false)).toBe(0)
  const step = { id: 'a', label: 'A', startedAt: iso('10:00:00') }
  expect(stepElapsedMs({ ...step, completedAt: 'never' }, at('10:00:09'))).toBe(9000)
  expect(stepElapsedMs({ ...step, durationMs: 4500 }, at('10:00:09'))).toBe(4500)
  expect(stepElapsedMs({ ...step, durationMs: Number.NaN }, at('10:00:09'))).toBe(9000)
})

test.each([
  [4_999, '0m 04s'],
  [59 * 60_000, '59m 00s'],
  [3_725_000, '1h 02m 05s'],
  [-5, '0m 00s'],
])('%i ms reads %s', (ms, text) => {
  expect(elapsedText(ms)).toBe(text)
})
