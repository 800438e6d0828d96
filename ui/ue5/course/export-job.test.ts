import { expect, test } from 'vitest'
import type { Ue5ProgressEvent } from '../../../bridge/types/ue5'
import { groupExports } from './course-exports'
import { briefMessage, exportJobOf, exportTitle } from './export-job'

const projectId = '12345678-77aa-4000-8000-000000000001'

test('exports stand under their plugin, and without one among the others', () => {
  const zip = (fileName: string) => ({ path: fileName, fileName, sizeBytes: 1, modifiedMs: 1 })
  const version = { plugin: 'Pine_12345678', versionNumber: 1, createdAt: '' }
  const [own, later, lost] = [
    'pine_12345678.zip',
    'Pine_12345678_2.zip',
    'Pine_12345678_v2.zip',
  ].map(zip)
  const { ofPlugin, others } = groupExports([own!, later!, lost!], [version], projectId)
  expect(ofPlugin.get('Pine_12345678')).toEqual([own, later])
  expect(others).toEqual([lost])
})

const news = (...words: [number, Ue5ProgressEvent][]) => words.map(([at, word]) => ({ at, word }))
const cooking = news(
  [1000, { phase: 'exporting', stepId: 'boot' }],
  [2000, { phase: 'exporting', logLine: 'first' }],
  [4000, { phase: 'exporting', stepId: 'cook' }],
)

test('an export is told by what the editor said of it', () => {
  const running = exportJobOf(cooking, true)
  expect(running).toMatchObject({
    log: ['first'],
    steps: [
      { status: 'completed', durationMs: 3000 },
      { status: 'running', startedAt: 4000 },
    ],
  })
  const done = exportJobOf([...cooking, ...news([9000, { phase: 'done' }])], false)
  expect(done.steps[1]).toMatchObject({ status: 'completed', durationMs: 5000 })
  expect(exportTitle(done)).toBe('Export complete')
  const error = news([9000, { phase: 'error', error: 'disk full' }])
  const failed = exportJobOf([...cooking, ...error], false)
  expect(failed).toMatchObject({ error: 'disk full', steps: running.steps })
  expect(exportTitle(failed)).toBe('Export failed')
})

test('an export that the host never had is told by its answer', () => {
  const refused = exportJobOf([], false, { ok: false, error: 'A UE5 operation is already running' })
  expect(exportTitle(refused)).toBe('Export failed')
  expect(refused.steps.map(({ status }) => status)).toEqual(['pending', 'pending'])
  expect(exportTitle(exportJobOf([], false, { ok: false, cancelled: true }))).toBe(
    'Export cancelled',
  )
})

test.each([
  ['\n  \n  two words \nmore', 'two words'],
  ['x'.repeat(200), `${'x'.repeat(139)}…`],
  [' \n', ' \n'],
])('a toast shows little of a long failure', (text, brief) => {
  expect(briefMessage(text)).toBe(brief)
})
