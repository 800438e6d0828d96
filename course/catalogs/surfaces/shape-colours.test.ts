import { expect, test } from 'vitest'
import { loadPresetTags } from './load-preset-tags'
import { golfTagColour, golfTagSurface, osmTagClass, shapeColour } from './shape-colours'
import { surfacePalette } from './surface-palette'

test('golf tags take the colour of the surface they stand for', () => {
  expect(Object.fromEntries(golfTagSurface)).toEqual({
    fairway: 'fairway',
    green: 'green',
    tee: 'tee',
    rough: 'rough',
    out_of_bounds: 'out_of_bounds',
    fringe: 'fringe',
    bunker: 'sand',
    cartpath: 'cart_path',
    water_hazard: 'hazard',
    lateral_water_hazard: 'lateral_hazard',
    clubhouse: 'clubhouse',
    driving_range: 'driving_range',
    practice: 'practice_area',
    hole: 'hole_routing',
  })
  expect(golfTagColour('bunker')).toBe(surfacePalette.get('sand'))
  expect(golfTagColour('water_hazard')).toBe(surfacePalette.get('lake'))
  expect(golfTagColour('semiRough')).toBe(surfacePalette.get('semi_rough'))
  expect([golfTagColour(''), golfTagColour('constructor')]).toEqual(['#aaaaaa', '#aaaaaa'])
})

test.each([
  ['osm:building', { building: 'yes', highway: 'footway' }],
  ['osm:path', { highway: 'steps' }],
  ['osm:road', { highway: 'service' }],
  ['osm:water', { natural: 'water' }],
  ['osm:natural', { natural: 'scrub', leisure: 'park' }],
  ['osm:other', { building: '' }],
])('%s', (found, tags) => {
  expect(osmTagClass(tags)).toBe(found)
})

test('a shape named by a preset takes the colour of what the preset maps', async () => {
  const presetTags = await loadPresetTags()
  expect(presetTags('id:amenity/cafe')).toEqual({ amenity: 'cafe' })
  expect(shapeColour('id:amenity/cafe', presetTags)).toBe('#5fb0e0')
  expect(shapeColour('id:no/such', presetTags)).toBe('#aaaaaa')
  expect(presetTags('amenity/cafe')).toBeUndefined()
})
