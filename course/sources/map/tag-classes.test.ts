/*
 * Checks which tag wins when fences, roads and landmarks carry several that compete, and what
 * comes out when a value is unknown.
 */
import { expect, test } from 'vitest'
import { infrastructureClassOf } from './infrastructure-stage'
import { landmarkKindOf } from './landmarks-stage'
import { roadSurfaceOf } from './roads-stage'

// A fence_type wins over the barrier's own value, and a railway over a hedge. A kerb falls back to
// 'fence', while a power cable has no class.
test.each([
  [{ barrier: 'guard_rail', fence_type: 'wood' }, 'wood'],
  [{ barrier: 'guard_rail' }, 'guard_rail'],
  [{ barrier: 'fence', fence_type: 'railing' }, 'railing'],
  [{ barrier: 'kerb' }, 'fence'],
  [{ barrier: 'wall', material: 'stone' }, 'stone_wall'],
  [{ barrier: 'hedge', railway: 'rail' }, 'railway'],
  [{ power: 'cable' }, undefined],
])('a line with %o is drawn as %s', (tags, surface) => {
  expect(infrastructureClassOf(tags as Record<string, string>)?.surface).toBe(surface)
})

// The same gravel shows on a cart path but not on a secondary_link. An unknown surface leaves the
// cycleway its 'concrete'.
test.each([
  [{ highway: 'service', golf: 'cartpath', surface: 'gravel' }, 'gravel'],
  [{ highway: 'steps', golf: 'path', material: 'wood' }, 'steps_wood'],
  [{ highway: 'bridleway' }, 'dirt'],
  [{ highway: 'cycleway', surface: 'unheard_of' }, 'concrete'],
  [{ highway: 'secondary_link', surface: 'gravel' }, 'boulevard'],
  [{ highway: 'raceway' }, 'road'],
])('a way with %o is a %s', (tags, surface) => {
  expect(roadSurfaceOf(tags.highway, tags as Record<string, string>)).toBe(surface)
})

// The mobile phone tag makes a cell tower of a communication tower. A wind generator wins over
// man_made, but a solar one is no landmark.
test.each([
  [{ man_made: 'tower', 'tower:type': 'communication' }, 'radio_tower'],
  [
    { man_made: 'tower', 'tower:type': 'communication', 'communication:mobile_phone': 'yes' },
    'cell_tower',
  ],
  [{ man_made: 'tower', 'communication:television': 'yes' }, 'tower'],
  [{ man_made: 'adit', power: 'generator', 'generator:source': 'wind' }, 'wind_turbine'],
  [{ power: 'generator', 'generator:source': 'solar' }, undefined],
])('a thing with %o is a %s', (tags, type) => {
  expect(landmarkKindOf(tags as Record<string, string>)?.type).toBe(type)
})
