import { expect, test } from 'vitest'
import { buildingMeshes } from './building-meshes'
import {
  buildingMesh,
  isSchemeAllowed,
  meshesByStyle,
  meshesOfType,
  meshFootprintArea,
  meshLabel,
  schemesForMesh,
} from './building-models'
import { houseStyles, schemeLabel } from './colour-schemes'

test('the catalogue is complete and its names are unique', () => {
  expect(new Set(buildingMeshes.map(({ mesh }) => mesh)).size).toBe(419)
  const perStyle = meshesByStyle('house').map(({ style, meshes }) => [style, meshes.length])
  expect(perStyle.map(([style]) => style)).toEqual([...houseStyles])
  expect(perStyle.map(([, count]) => count)).toEqual([87, 19, 13, 17, 11, 49, 35, 15])
})

test('models are offered from small to large, equals by name', () => {
  const sheds = meshesOfType('shed')
  expect(sheds[0]?.mesh).toBe('SM_House_Shed_Mini')
  expect(sheds.map(meshFootprintArea)).toEqual(sheds.map(meshFootprintArea).sort((a, b) => a - b))
  const houses = meshesOfType('house').map(({ mesh }) => mesh)
  const first = houses.indexOf('SM_House_BiLevel')
  expect(houses.slice(first, first + 3)).toEqual([
    'SM_House_BiLevel',
    'SM_House_BiLevel_B',
    'SM_House_BiLevel_C',
  ])
  expect(meshesByStyle('church')).toEqual([])
  expect(meshesByStyle('religious').map(({ style }) => style)).toEqual([''])
})

test('a house wears only the schemes of its style', () => {
  const counts = (meshes: string[]) => meshes.map(mesh => schemesForMesh(mesh).length)
  expect(
    counts(['SM_House_Narrow_Bungalow_E', 'SM_House_Cabin_Small_C', 'SM_Building_Church', '']),
  ).toEqual([15, 26, 41, 41])
  expect(isSchemeAllowed('Adobe', 'SM_House_Cabin_Small_C')).toBe(false)
  expect(isSchemeAllowed('Adobe', 'unknown')).toBe(true)
  expect(isSchemeAllowed('adobe', 'unknown')).toBe(false)
  expect(isSchemeAllowed(undefined, 'SM_House_Cabin_Small_C')).toBe(true)
})

test('models and schemes in words', () => {
  expect(meshLabel(buildingMesh('SM_House_BiLevel_C')!)).toBe(
    'BiLevel C · 15.6 × 9 m · 1.5 storeys',
  )
  expect(meshLabel(buildingMesh('SM_House_Garage_Single')!)).toBe(
    'Garage Single · 3.8 × 6.6 m · 1 storey',
  )
  expect(schemeLabel('BlueGrey')).toBe('Blue Grey')
})
