import { expect, test } from 'vitest'
import { expandLibraryObject } from './lay-library-objects'
import type { LayoutFeature } from './layout-document'

test('a drawn row becomes one feature per object', () => {
  const row = {
    id: 'f',
    surface: 'library_object_row',
    renderType: 'line',
    layerId: 'l',
    points: [
      [0, 0],
      [4.3, 0],
    ],
  } as LayoutFeature
  let key = 0
  const expand = (feature: LayoutFeature) =>
    expandLibraryObject(
      feature,
      { objectType: 'bench', spacingM: 4, snap: true },
      () => `k${key++}`,
      1,
    )
  expect(expand(row)).toMatchObject([
    { id: 'f', layerId: 'l', surface: 'houses', renderType: 'point', osmTags: { key: 'k0' } },
    { id: 'f:1', points: [[4, 0]], osmTags: { key: 'k1', yaw: '-90' } },
  ])
  expect(expand({ ...row, surface: 'fence' })).toBeNull()
  expect(expand({ ...row, points: [] })).toEqual([])
})
