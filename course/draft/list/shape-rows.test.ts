import { expect, test } from 'vitest'
import type { FeatureSource, LayoutDocument, LayoutFeature } from '../../layout/layout-document'
import type { PreparedSources } from '../../sources/document/prepared-sources'
import { shapeRowNamer } from './shape-rows'

//  Two courses: the draft deleted `old` and `dry`, and drew `new`; `pond` stands in both, now with `islet`.
const feature = (id: string, surface: string): LayoutFeature =>
  ({ id, surface, renderType: 'polygon', points: [] }) as unknown as LayoutFeature
const source = (name: string): FeatureSource => ({
  pointsId: `p-${name}`,
  unitIds: [`u-${name}`],
  role: name === 'islet' ? 'water-island' : 'golf-area',
  editable: true,
})
const layoutOf = (...shapes: [string, string][]): LayoutDocument => ({
  layers: [],
  layouts: [],
  features: shapes.map(([name, surface]) => feature(name, surface)),
  sources: new Map(shapes.map(([name]) => [name, source(name)])),
})
const sources: PreparedSources = {
  version: 1,
  context: {},
  units: [],
  pointLists: [
    { id: 'p-new', points: [], title: 'The Coffin' },
    { id: 'p-islet', points: [], water: { id: 'w1' } },
    { id: 'p-pond', points: [], water: { id: 'w1' } },
  ],
}
const namer = shapeRowNamer({
  drafted: layoutOf(['new', 'sand'], ['islet', 'rough'], ['pond', 'lake']),
  sources,
  stored: layoutOf(['old', 'green'], ['dry', 'lake'], ['pond', 'lake']),
  storedSources: sources,
})

test.each([
  [
    'drawn in the draft',
    { key: 'u-new', kind: 'added', noun: 'Bunker' },
    {
      group: 'Bunkers',
      order: 5.5,
      title: 'The Coffin',
      select: { featureId: 'new', step: 'golf' },
    },
  ],
  [
    'deleted by it',
    { key: 'u-old', kind: 'removed', noun: 'Green' },
    { group: 'Greens', order: 5, title: 'Green 1' },
  ],
  [
    'of neither course',
    { key: 'x-12-ab', kind: 'changed', noun: 'Shape setting', shape: 'ff-99' },
    { group: 'Shape setting', order: 12, title: 'Shape ff99' },
  ],
  [
    'the whole course',
    { key: 's', kind: 'changed', noun: 'Course setting', setting: 'Fringe' },
    { group: 'Course settings', order: 13, title: 'Fringe' },
  ],
  [
    'the order of the holes',
    { key: 'holes:renumbered', kind: 'changed', noun: 'Hole routing' },
    { group: 'Holes', order: 9.5, title: 'Hole order' },
  ],
] as const)('a change of a shape %s has its place', (_, change, place) => {
  const { group, row } = namer.shape(change)
  const { title, select } = row
  expect({ group: group.label, order: group.order, title, ...(select && { select }) }).toEqual(
    place,
  )
})

test('water bodies go by their outline, or stand under golf', () => {
  const select = { featureId: 'pond' }
  expect(namer.water('w1').row).toMatchObject({ id: 'water:w1', title: 'Lake 2', select })
  expect(namer.water('w2')).toMatchObject({
    group: { id: 'golf', label: 'Golf' },
    row: { title: 'A water body' },
  })
})
