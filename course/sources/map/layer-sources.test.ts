/*
 * Checks what layerSourcesOf hands to the readers: towers are taken out of the houses, Overture
 * buildings are merged into the mapped ones, and layers that are unsynced or switched off come
 * back empty. The rows are built in memory, and each test asks the resulting source for a layer by
 * name.
 */
import { expect, test } from 'vitest'
import type { OsmElement } from '../../catalogs/osm-element'
import { layerSourcesOf } from './layer-sources'
import { geometry, square, way } from './map-rows.fixture'

/**
 * Wraps plain element lists in the stored form. `syncedAt` needs only to be set; its value does
 * not matter.
 */
const rowsOf = (tables: Record<string, OsmElement[]>) => ({
  syncedAt: 7,
  layers: Object.fromEntries(
    Object.entries(tables).map(([table, elements]) => [table, { elements }]),
  ),
})

test('a tower that the map has as a building too is a landmark only', async () => {
  const tower = way({ building: 'yes', man_made: 'tower' }, square(0.001, 0.001, 0.0001))
  // The same outline without an id, so it can be matched to the tower only by its geometry. The
  // tower row itself is passed below as a copy, so that it is not the same object in both tables.
  const traced = { type: 'way', tags: { building: 'yes' }, geometry: tower.geometry }
  const house = way({ building: 'yes' }, square(0.01, 0.01, 0.0001))
  const gone = way({ building: 'demolished' }, square(0.02, 0.01, 0.0001))
  const source = layerSourcesOf(
    rowsOf({ buildings: [{ ...tower }, traced, house, gone], landmarks: [tower] }),
  )
  expect(await source('houses')).toEqual({ elements: [house] })
  expect(await source('landmarks')).toEqual({ elements: [tower] })
})

test('Overture adds buildings, and to mapped ones what they lack', async () => {
  const mapped = way({ building: 'barn' }, square(0, 0, 0.0002))
  const polygon = (x: number) => ({ type: 'Polygon', coordinates: [square(x, 0, 0.0002)] })
  const building = { id: 'o', theme: 'building', subtype: 'farm' }
  const source = layerSourcesOf(rowsOf({ buildings: [mapped] }), [
    { ...building, geometry: polygon(0), props: { height: 8.5, roofShape: '' } },
    { ...building, geometry: polygon(0.01) },
    { ...building, geometry: polygon(0.02), props: { isUnderground: true } },
  ])
  const { elements } = await source('houses')
  // The mapped "barn" keeps its building value and gains only the use and the height, as the text
  // "8.5"; the empty roof shape adds nothing. The second feature matches no mapped building and is
  // added, and the underground one is left out.
  expect(elements).toEqual([
    { ...mapped, tags: { building: 'barn', 'building:use': 'farm', height: '8.5' } },
    {
      type: 'way',
      overtureId: 'o',
      tags: { building: 'farm', 'building:use': 'farm' },
      geometry: geometry(square(0.01, 0, 0.0002)),
    },
  ])
  expect(mapped.tags, 'the stored row is left alone').toEqual({ building: 'barn' })
})

test('rows that were never synced, and layers switched off, give nothing', async () => {
  const rows = rowsOf({ roads: [way({}, [])] })
  const roadsOf = async (...options: Parameters<typeof layerSourcesOf>) =>
    (await layerSourcesOf(...options)('roads')).elements.length
  // The empty list for water does not touch the roads; only an empty list under the layer's own
  // name switches it off.
  expect(await roadsOf(rows, null, null, { water: [], roads: ['any'] })).toBe(1)
  expect(await roadsOf(rows, null, null, { roads: [] })).toBe(0)
  expect(await roadsOf({ ...rows, syncedAt: undefined })).toBe(0)
  expect(await roadsOf(null)).toBe(0)
})
