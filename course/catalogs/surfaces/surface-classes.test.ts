/*
 * Pins how surface identifiers are sorted into classes, how a class leads back to its drawing key,
 * and how loosely written map tags are read. The palette test chains classifySurface into
 * surfaceStyleKey, so a change in either one shows up there.
 */
import { expect, test } from 'vitest'
import {
  classifySurface,
  isSurfaceClass,
  lineSurfaces,
  osmSurfaceClass,
  stepsKindOf,
  surfaceStyleKey,
  surfaceWord,
} from './surface-classes'
import { surfacePalette } from './surface-palette'

// Gravel appears twice because geometry decides: as a line it is a path, as an area a surface of
// its own. Asphalt is missing from linePathSurfaces, so it is a path even without geometry.
test.each([
  { surface: 'gravel', geometry: 'line', ref: { surface: 'path', pathType: 'gravel' } },
  { surface: 'gravel', geometry: 'polygon', ref: { surface: 'gravel' } },
  { surface: 'asphalt', geometry: undefined, ref: { surface: 'path', pathType: 'asphalt' } },
  { surface: 'cart_path', geometry: 'line', ref: { surface: 'path', pathType: 'concrete' } },
  { surface: 'bridleway', geometry: undefined, ref: { surface: 'path', pathType: 'dirt' } },
  { surface: 'track', geometry: 'line', ref: { surface: 'road', roadType: 'track' } },
  { surface: 'hedge', geometry: 'line', ref: { surface: 'fence', fenceType: 'hedge' } },
  { surface: 'sand', geometry: 'polygon', ref: { surface: 'sand' } },
  { surface: 'constructor', geometry: 'polygon', ref: { surface: 'constructor' } },
])('$surface as $geometry', ({ surface, geometry, ref }) => {
  expect(classifySurface(surface, geometry)).toEqual(ref)
})

test('every palette surface keeps its colour through its class, paths by what they are built of', () => {
  const redrawn = [...surfacePalette.keys()].filter(
    surface => surfaceStyleKey(classifySurface(surface, 'line')) !== surface,
  )
  // These names are keys of pathTypeSurfaces and are drawn as their material, cart_path as
  // concrete and bridleway as dirt. The order is that of the palette's keys.
  expect(redrawn).toEqual(['footway', 'path', 'pedestrian', 'cycleway', 'bridleway', 'cart_path'])
  expect(surfaceStyleKey({ surface: 'path' })).toBe('concrete')
  expect(surfaceStyleKey({ surface: 'path', pathType: 'footway' })).toBe('concrete')
  expect(surfaceStyleKey({ surface: 'landcover' })).toBe('grass')
})

test('map surface values are read leniently and never through inherited members', () => {
  expect(osmSurfaceClass({ surface: ' Paving_Stones ' }, 'dirt')).toBe('concrete')
  expect(osmSurfaceClass({ surface: 'sand' }, 'concrete')).toBe('dirt')
  // A list such as asphalt;gravel is looked up whole, not split. The other two names exist on
  // every plain object, but a Map does not find them.
  for (const surface of ['asphalt;gravel', 'constructor', '__proto__']) {
    expect(osmSurfaceClass({ surface }, 'gravel')).toBe('gravel')
  }
  expect(osmSurfaceClass(undefined, 'gravel')).toBe('gravel')
  expect(isSurfaceClass('toString')).toBe(false)
})

// The words need boundaries on both sides: an underscore counts as a letter, so stainless_steel
// does not match steel, and wooden does not match wood. Metal is tried before wood.
test.each([
  [{ material: 'Stainless steel' }, 'steps_metal'],
  [{ material: 'stainless_steel' }, 'steps'],
  [{ surface: 'wooden' }, 'steps'],
  [{ surface: 'timber' }, 'steps_wood'],
  [{ material: 'metal', surface: 'wood' }, 'steps_metal'],
])('steps of %o', (tags, surface) => {
  expect(stepsKindOf(tags)).toBe(surface)
})

test('names and line surfaces', () => {
  expect(surfaceWord('out_of_bounds')).toBe('OutOfBounds')
  // Thirteen fences, eight other lines and three kinds of steps.
  expect(new Set(lineSurfaces).size).toBe(24)
})
