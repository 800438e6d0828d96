import { expect, test } from 'vitest'
import { layerKindMatches, layerKinds } from './layer-kinds'

const kindsOf = (surface: string, role?: string) =>
  layerKinds.filter(kind => layerKindMatches(kind, surface, role)).map(({ id }) => id)

test.each([
  ['semi_rough', undefined, []],
  ['rough', undefined, []],
  ['rough', 'golf-area', ['rough']],
  ['rough', 'native-band', ['native']],
  ['fairway', 'golf-area', ['fairways']],
  ['fringe', 'green-collar', ['fringes']],
  ['rough', 'water-island', ['water']],
  ['dirt', undefined, ['trees', 'landcover', 'roads']],
  ['vinyl', undefined, ['fences']],
  ['concrete', 'parking-tier', ['roads']],
])('a %s shape in the role %s belongs to %j', (surface, role, kinds) => {
  expect(kindsOf(surface, role)).toEqual(kinds)
})

test('what can be drawn, and how it is stored', () => {
  const labels = (id: string) =>
    layerKinds.find(kind => kind.id === id)!.draw.map(({ label }) => label)
  expect(labels('landcover')).toEqual(['Beach', 'Dunes', 'Rock', 'Dirt', 'Gravel'])
  expect(labels('fences')).toHaveLength(9)
  expect(labels('roads')).toEqual(['Cart path', 'Road', 'Paving or car park'])

  const drawn = layerKinds.flatMap(kind => kind.draw).map(draw => draw.value('p1', [3, 4]))
  expect(drawn).toContainEqual({ surface: 'beach', source: 'drawn', points: { $pts: 'p1' } })
  expect(drawn).toContainEqual({ point: [3, 4] })
})
