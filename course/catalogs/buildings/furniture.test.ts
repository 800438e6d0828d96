import { expect, test } from 'vitest'
import { furnitureCatalog, furnitureTypeOf } from './furniture'

test('each type is found by its exact key; only golf furniture still waits', () => {
  expect(furnitureCatalog.every(entry => furnitureTypeOf(entry.type) === entry)).toBe(true)
  expect(furnitureTypeOf('Bench')).toBeUndefined()
  expect(furnitureCatalog.filter(entry => !entry.ready).map(({ type }) => type)).toEqual([
    'ball_washer',
    'tee_sign',
    'water_cooler',
    'yardage_post',
    'course_bin',
  ])
})
