import { expect, test } from 'vitest'
import { isGulfCoast, plantingRegionAt } from '../trees/planting-region'
import { osmTreeOfTags, parseOsmRef, taxonOfTags } from './osm-tree'

test('a map tree keeps what its tags say and nothing else', () => {
  const tags = {
    genus: ' Quercus  robur',
    species: ' ',
    leaf_type: ' Broadleaved',
    leaf_cycle: 'sometimes',
    height: "40'",
    diameter_crown: '.',
  }
  expect(osmTreeOfTags(1, 2, tags, { type: 'node', id: 5 })).toMatchObject({
    group: 'oak',
    leafType: 'broadleaved',
    leafCycle: null,
    heightM: expect.closeTo(12.192),
    crownM: null,
    taxon: 'Quercus robur',
    source: 'osm',
  })
  expect(osmTreeOfTags(1, 2, tags, null)).toMatchObject({ taxon: null, source: 'generated' })
  expect(taxonOfTags({ species: 'x'.repeat(200) })).toHaveLength(120)
})

test.each([
  ['node/12', { type: 'node', id: 12 }],
  ['way/9007199254740991', { type: 'way', id: Number.MAX_SAFE_INTEGER }],
  ['way/9007199254740992', null],
  ['relation/12', null],
  ['node/0', null],
  [undefined, null],
])('%s names %o', (text, element) => {
  expect(parseOsmRef(text)).toEqual(element)
})

test('a links course is one wherever it lies', () => {
  expect(plantingRegionAt(27.9, -82.5, 'Florida Links')).toBe('links')
  expect(plantingRegionAt(27.9, -82.5, 'Old Course, St Andrews')).toBe('gulf')
  expect(plantingRegionAt(undefined, -82.5, 'Old Course, St Andrews')).toBe('links')
  expect([isGulfCoast(21.3, -157.8), isGulfCoast(40, -157.8)]).toEqual([true, false])
})
