/*
 * Checks how mapped buildings become houses: which type a building gets, how a stored building
 * record overrides the map, when roof faces are accepted and which footprints are dropped for
 * standing in water. The record cases run through houseStage with a source made up in memory,
 * while the other tests call the helpers directly.
 */
import { expect, test } from 'vitest'
import type { OsmTags } from '../../catalogs/osm-element'
import type { Ring } from '../../geometry/point'
import { buildingTypeOf } from './building-type'
import { houseStage } from './house-stage'
import { dropHousesInWater } from './houses-in-water'
import { plain, square, way } from './map-rows.fixture'
import { readRoofFaces, roofFacesAttribute } from './roof-faces'

const id = 'b2af1d5c-0000-4000-8000-000000000001'

/**
 * Sends one square way through the stage and gives back the first house, or undefined when the
 * stage yields none. The given tags are spread last, so they can replace building=yes.
 */
async function houseOf(tags: OsmTags) {
  const elements = [way({ building: 'yes', ...tags }, square(0, 0, 10))]
  const [house] = await houseStage(async () => ({ elements }), plain)
  return house
}

// "Clubhouses Ltd" shows that a name merely containing the word is not enough. "constructor" is a
// name that plain objects inherit, so a lookup that reads inherited members would fail here.
test.each([
  ['yes', {}, 'house'],
  ['toilets', {}, 'washroom'],
  ['shed', { toilets: 'yes' }, 'washroom'],
  ['yes', { name: 'Riverside Country Club' }, 'clubhouse'],
  ['yes', { name: 'Clubhouses Ltd' }, 'house'],
  ['constructor', {}, 'other'],
] as const)('a building "%s" with %o is a %s', (building, tags, type) => {
  expect(buildingTypeOf(building, tags)).toBe(type)
})

test('the building record decides over the map, as far as it can be read', async () => {
  const record = {
    id: id.toUpperCase(),
    type: 'starter_shack',
    edited: ['height', 'colour'],
    measured: ['colour'],
    title: ' Hut ',
    mesh: ' ',
    spacingCm: 99.6,
  }
  expect(await houseOf({ 'teskgolf:building': JSON.stringify(record) })).toMatchObject({
    type: 'starter_shack',
    tags: { building: 'yes' },
    building: { id, edited: ['height'], title: 'Hut' },
    spacingCm: 100,
  })
  // A type that is not known falls back to what building=yes gives. A record whose id is no UUID
  // is dropped whole, yet its tag is still kept out of the house's tags.
  const unknownType = JSON.stringify({ id, type: 'castle' })
  expect((await houseOf({ 'teskgolf:building': unknownType }))?.type).toBe('house')
  const unreadable = await houseOf({ 'teskgolf:building': '{"id":"1"}' })
  expect(unreadable?.building).toBeUndefined()
  expect(unreadable?.tags).toEqual({ building: 'yes' })
  expect(await houseOf({ building: 'no' })).toBeUndefined()
})

test('roof faces hold all or not at all', () => {
  const face = [
    [1, 2, 3.504],
    [2, 2, 3],
    [2, 3, 400],
  ]
  const facesOf = (faces: unknown) => readRoofFaces(JSON.stringify(faces))
  expect(roofFacesAttribute(facesOf([face, face]))).toBe(
    ' data-roof-faces="1,2,3.5 2,2,3 2,3,400;1,2,3.5 2,2,3 2,3,400"',
  )
  // One bad face discards the whole list: 65 faces are too many, a height of 401 is too high where
  // 400 passes, and two corners make no face.
  expect(facesOf(Array(65).fill(face))).toBeUndefined()
  expect(facesOf([face, [...face, [2, 3, 401]]])).toBeUndefined()
  expect(facesOf([face.slice(1)])).toBeUndefined()
  expect(readRoofFaces('[[')).toBeUndefined()
})

test('a house stands in water when four fifths of it do', () => {
  const lake: Ring = square(0, 0, 250)
  // The first `wetCorners` corners lie at x = 240 and just below, inside the lake; the rest lie
  // from x = 260 on, outside it. With the centroid there are six probes, so three wet corners can
  // give at most four wet probes, short of the 4.8 needed.
  const house = (wetCorners: number, tags?: OsmTags) => ({
    points: Array.from({ length: 5 }, (_, i): [number, number] => [
      i < wetCorners ? 240 - i : 260 + i,
      120 + i * i,
    ]),
    tags,
  })
  const houses = [house(3), house(5), house(5, { building: 'boathouse' }), house(0)]
  expect(dropHousesInWater(houses, [lake])).toEqual([houses[0], houses[2], houses[3]])
  expect(dropHousesInWater(houses, [])).toEqual(houses)
})
