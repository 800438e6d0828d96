/*
 * Checks the lookups between surfaces, drawing choices and stored entries against the real layer
 * kinds, so a changed label or order there shows up here.
 */
import { expect, test } from 'vitest'
import { drawChoicesOf, drawTargetFor, unitGolfSurface } from './draw-targets'
import { layerKindById } from './layer-kinds'

// The undefined rows show that surface and geometry must both match: a green is not drawn as a
// line.
test.each([
  ['path', 'line', 'Cart path'],
  ['out_of_bounds', 'polygon', 'Out-of-bounds line'],
  ['rough', 'polygon', 'Rough'],
  ['trees', 'polygon', undefined],
  ['green', 'line', undefined],
] as const)('a %s drawn as a %s is a %s', (surface, renderType, label) => {
  expect(drawTargetFor(surface, renderType)?.label).toBe(label)
})

test("the course's own ground is offered first", () => {
  const labels = (ground: 'parkland' | 'desert') =>
    drawChoicesOf(layerKindById('native')!, ground).map(({ label }) => label)
  expect(labels('parkland')).toEqual(['Deep rough', 'Desert'])
  expect(labels('desert')).toEqual(['Desert', 'Deep rough'])
})

test('a ground band is drawn as what it carries', () => {
  const band = (surface: string) => unitGolfSurface({ slot: 'groundBands', value: { surface } })
  expect(band('desert')).toBe('desert')
  expect(band('sand')).toBeUndefined()
})
