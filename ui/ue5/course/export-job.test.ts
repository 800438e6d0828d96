import { expect, test } from 'vitest'
import type { Ue5JobRecord } from '../../../bridge/types/ue5'
import { groupExports } from './course-exports'
import {
  afterEditorNews,
  briefMessage,
  exportTitle,
  newExport,
  noExport,
  runningExport,
} from './export-job'

const courseId = '12345678-77aa-4000-8000-000000000001'

test('exports stand under their plugin, and without one among the others', () => {
  const zip = (fileName: string) => ({ path: fileName, fileName, sizeBytes: 1, modifiedMs: 1 })
  const version = { plugin: 'Pine_12345678', versionNumber: 1, createdAt: '' }
  const [own, later, lost] = [
    'pine_12345678.zip',
    'Pine_12345678_2.zip',
    'Pine_12345678_v2.zip',
  ].map(zip)
  const { ofPlugin, others } = groupExports([own!, later!, lost!], [version], courseId)
  expect(ofPlugin.get('Pine_12345678')).toEqual([own, later])
  expect(others).toEqual([lost])
})

test('an export goes on from where it was found', () => {
  const record: Ue5JobRecord = {
    courseId,
    kind: 'export',
    state: 'running',
    stepTimeline: [
      { id: 'boot', at: 1000 },
      { id: 'cook', at: 4000 },
    ],
    logs: ['first'],
    startedAt: 1000,
  }
  const found = runningExport(record)
  expect(found).toMatchObject({
    busy: true,
    log: ['first'],
    steps: [
      { status: 'completed', durationMs: 3000 },
      { status: 'running', startedAt: 4000 },
    ],
  })
  const done = afterEditorNews(found, { phase: 'done' }, 9000)
  expect(done.steps?.[1]).toMatchObject({ status: 'completed', durationMs: 5000 })
  expect(exportTitle(done)).toBe('Export complete')
  const failed = afterEditorNews(found, { phase: 'error', error: 'disk full' }, 9000)
  expect(failed).toMatchObject({ busy: false, error: 'disk full', steps: found.steps })
})

test('a later step ends those before it, and the log keeps its latest lines', () => {
  const cooking = afterEditorNews(newExport, { phase: 'exporting', stepId: 'cook' }, 5)
  expect(cooking.steps?.map(({ status }) => status)).toEqual(['completed', 'running'])
  expect(cooking.steps?.[0]).not.toHaveProperty('durationMs')

  const log = Array.from({ length: 2000 }, (_, line) => `${line}`)
  const told = afterEditorNews({ ...noExport, log }, { phase: 'exporting', logLine: 'new' }, 5)
  expect([told.log.length, told.log[0], told.log.at(-1)]).toEqual([2000, '1', 'new'])
  expect(told.steps).toBeNull()
})

test.each([
  ['\n  \n  two words \nmore', 'two words'],
  ['x'.repeat(200), `${'x'.repeat(139)}…`],
  [' \n', ' \n'],
])('a toast shows little of a long failure', (text, brief) => {
  expect(briefMessage(text)).toBe(brief)
})
