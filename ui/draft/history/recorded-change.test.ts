import { expect, test } from 'vitest'
import { geometryOfValue, pointListsOf, previewProjection } from './recorded-shape'
import { isRemovedRecord, provenanceValue, valueText } from './recorded-value'

const ring = [
  [1, 50],
  [1.001, 50],
  [1, 50.001],
]
const area = { type: 'Polygon', coordinates: [ring] }
const pin = { type: 'Point', coordinates: [1, 50] }

test.each([
  ['a hole element', [1, 50], 'position', pin],
  ['the same in another field', [1, 50], 'yardage', null],
  ['a place that cannot be', [1, Number.NaN], 'position', null],
  ['a line of play', ring, 'playLine', { type: 'LineString', coordinates: ring }],
  ['a bare shape', area, 'geometry', area],
  ['a typed value', { kind: 'geometry', valueGeometry: area }, 'v/outline', area],
  ['a feature with fields', { fields: [{ name: 'geometry', value: area }] }, 'source', area],
  ['a wrapped feature', { value: { feature: { geometry: area } } }, 'source', area],
  ['a record with a position', { position: { lon: 1, lat: 50 } }, 'tree', pin],
  ['a record with its own place', { lon: 1, lat: 50, heightM: 9 }, 'tree', pin],
  ['a removed feature', { deleted: true, geometry: area }, 'source', null],
])('%s is drawn from what was recorded of it', (_, value, field, shape) => {
  expect(geometryOfValue(value, field)).toEqual(shape)
})

test('both sides of a change are drawn at one place and scale, north up', () => {
  const moved = { type: 'MultiPolygon', coordinates: [[ring], [ring.map(([x, y]) => [x! + 1, y])]] }
  const lists = pointListsOf(moved)
  expect(lists).toEqual([ring, ring.map(([x, y]) => [x! + 1, y])])
  const project = previewProjection(lists)!
  const [west, east] = [project([1, 50]), project([2.001, 50])]
  expect([west[0], east[0]].map(Math.round)).toEqual([20, 280])
  expect(project([1, 50.001])[1]).toBeLessThan(west[1])
  expect(previewProjection([])).toBeNull()
  expect(previewProjection([[[1, 50]]])!([1, 50])).toEqual([150, 100])
})

test.each([
  [{ value: { kind: 'number', valueNumber: 4 } }, '4'],
  [{ kind: 'geometry', valueGeometry: area }, 'Not recorded'],
  [{ ...area, name: 'Pond' }, '{"name":"Pond"}'],
  [area, 'Not recorded'],
  [null, 'None'],
  ['gravel', 'gravel'],
  [
    {
      deleted: false,
      fields: [
        { name: 'tag/name', kind: 'text', valueText: 'The Coffin' },
        { name: 'surface', kind: 'text', valueText: 'deep_rough' },
      ],
    },
    '{"name":"The Coffin","surface":"deep rough","status":"Present"}',
  ],
])('%j is told as %s', (value, text) => {
  expect(valueText(provenanceValue(value))).toBe(text)
})

test('a removed record is known inside a wrapper too', () => {
  expect([{ deleted: true }, { value: { deleted: true } }, null].map(isRemovedRecord)).toEqual([
    true,
    true,
    false,
  ])
})
