import { expect, test } from 'vitest'
import type { PreparedSources, SourceUnit } from '../../sources/document/prepared-sources'
import { courseBunkerLook } from './shape-keys'

const bunkers = ['first', 'second']
const courseWith = (...settings: { key: string; value: string; shape?: string }[]) =>
  ({
    version: 1,
    context: {},
    units: [
      ...bunkers.map(id => ({ id, slot: 'osmGolf.bunkers', value: { points: { $pts: id } } })),
      ...settings.map(
        (value, index): SourceUnit => ({ id: `setting-${index}`, slot: 'groundSettings', value }),
      ),
    ],
    pointLists: bunkers.map(id => ({ id, points: [[0, 0]] })),
  }) as PreparedSources

test.each([
  ['the style of all bunkers', [{ key: 'bunkers.style', value: 'links' }], 'links'],
  [
    'a style that only the first bunker has',
    [{ key: 'bunkers.style', value: 'desert', shape: 'first' }],
    'parkland',
  ],
])('the look of a course’s bunkers, with %s', (_, settings, style) => {
  expect(courseBunkerLook(courseWith(...settings), 'parkland').style).toBe(style)
})
