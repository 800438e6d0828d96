import { expect, test } from 'vitest'
import type { OsmElement, OsmTags } from '../../catalogs/osm-element'
import { mergeOsmElements } from './merge-osm-elements'

// Metres north and east of a place on the equator, where both scales agree.
const at = (x: number, y: number) => ({ lon: x / 111320, lat: y / 111320 })

const box = (x: number, y: number, size: number, tags?: OsmTags, id?: number): OsmElement => ({
  type: 'way',
  id,
  tags,
  geometry: [at(x, y), at(x + size, y), at(x + size, y + size), at(x, y + size), at(x, y)],
})
const line = (y: number, id?: number): OsmElement => ({
  type: 'way',
  id,
  geometry: [at(0, y), at(50, y), at(100, y)],
})
const node = (x: number, id?: number): OsmElement => ({ type: 'node', id, ...at(x, 0) })

const merge = (...lists: OsmElement[][]) =>
  mergeOsmElements(lists.map(elements => ({ elements }))).elements

test('elements with an id are told apart by nothing else', () => {
  const first = box(0, 0, 10, { building: 'yes' }, 7)
  const twin = box(0, 0, 10, { building: 'yes' }, 8)
  expect(merge([first, twin], [box(90, 0, 10, { name: 'moved' }, 7)])).toEqual([first, twin])
})

test('a building without an id lends its tags to the one it repeats', () => {
  const known = box(0, 0, 10, { building: 'house', name: 'A' }, 7)
  const shifted = box(2, 1, 10, { building: 'yes', name: 'B', height: '8' })
  const neighbour = box(12, 0, 10, { building: 'yes' })
  expect(merge([known], [shifted, neighbour])).toEqual([
    { ...known, tags: { building: 'house', name: 'A', height: '8' } },
    neighbour,
  ])
})

test.each([
  ['a node 9 m away', node(0, 1), node(9), true],
  ['a node 11 m away', node(0, 1), node(11), false],
  ['a line 7 m away', line(0, 1), line(7), true],
  ['a line 9 m away', line(0, 1), line(9), false],
  ['an outline drawn as a line', box(0, 0, 10, {}, 1), line(0), false],
])('%s', (_what, known, other, isSame) => {
  expect(merge([known], [other])).toHaveLength(isSame ? 1 : 2)
})

test('broken elements are neither lost nor in the way', () => {
  const broken = [
    { type: 'way', geometry: [null, { lat: 'x' }] },
    { type: 'relation', members: [{ type: 'way', role: 'outer' }] },
    { type: 'node' },
  ] as unknown as OsmElement[]
  expect(merge(broken, broken)).toHaveLength(6)
})
