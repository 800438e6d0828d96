import { expect, test } from 'vitest'
import { buildLayout } from '../../../course/layout/layout-builds'
import type { PreparedSources, SourceEdit } from '../../../course/sources/document/prepared-sources'
import { courseFailureWords } from './course-failure-words'

const sources: PreparedSources = { version: 1, context: { osmCtx: {} }, units: [], pointLists: [] }

test.each<{ failure: string; given: object; edits?: SourceEdit[]; words: RegExp }>([
  { failure: 'a later format', given: { version: 2 }, words: /newer version of the launcher/ },
  {
    failure: 'a lost outline',
    given: { context: { osmGolf: { $pts: 'gone' } } },
    words: /stored map is damaged/,
  },
  {
    failure: 'a value that no course should have',
    given: { context: { osmCtx: { roadLines: [null] } } },
    words: /stored map is damaged/,
  },
  {
    failure: 'an edit of a shape that is gone',
    given: {},
    edits: [{ op: 'remove', unitId: 'gone' }],
    words: /an edit no longer fits/,
  },
])('$failure is told in plain words', ({ given, edits = [], words }) => {
  const input = { center: [9, 49] as [number, number], canvasSize: 100, outerCanvasSize: 100 }
  const course = {
    sources: { ...sources, ...given } as PreparedSources,
    input: { ...input, osmShiftMeters: null },
    layouts: null,
    ground: null,
    yardFences: [],
  }
  const { code } = buildLayout(course, edits)
  expect(courseFailureWords(code!)).toMatch(words)
})
