import { expect, test } from 'vitest'
import type { DeepRoughLabel } from '../../../server/types/deep-rough-labels'
import { labelCourseRecord, labelSummary } from './label-texts'

const id = '0A1b2c3d-0000-4000-8000-0123456789ab'

test.each([
  [` ${id} `, ' 951 ', { sourceCourseId: id, datasetWorld: 951 }],
  [id, '', { sourceCourseId: id, datasetWorld: null }],
  [id, '9a', null],
  [id, '-3', null],
  [id.slice(0, -1), '', null],
  [id.replaceAll('-', ''), '', null],
])('"%s" and "%s" send %o', (courseId, world, record) => {
  expect(labelCourseRecord(courseId, world)).toEqual(record)
})

test('a label in a line', () => {
  const label = {
    ...{ status: 'reviewed', pieces: 1, areaHa: 12.34, confidence: 'high', importedAt: null },
    ...{ reviewedAt: '2026-03-05T12:00:00', reviewedBy: 'Ada' },
  } as DeepRoughLabel
  expect(labelSummary(label)).toBe(
    '1 piece · 12.3 ha · high confidence · drafted never · reviewed Mar 5, 2026 by Ada',
  )
  expect(labelSummary({ ...label, status: 'draft', pieces: 0 })).toBe(
    '0 pieces · 12.3 ha · high confidence · drafted never',
  )
})
