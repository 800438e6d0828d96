/*
 * Compares keys of small file lists to show which fields count: addresses do, order and titles of
 * addressed files don't.
 */
import { expect, test } from 'vitest'
import { elevationDatasetKey } from './elevation-dataset-key'

const a = { downloadURL: 'https://a/1.tif', title: 'one' }
/**
 * A number is no address, so the second spelling names this file.
 */
const b = { downloadURL: 7, downloadUrl: 'https://a/2.tif' }

test('the key depends on the files, not on their order or titles', () => {
  expect(elevationDatasetKey([])).toBe('811c9dc59747b28c')
  expect(elevationDatasetKey([a, b])).toBe(elevationDatasetKey([b, { ...a, title: 'other' }]))
  expect(elevationDatasetKey([a, b])).not.toBe(elevationDatasetKey([a]))
})

test('a file without an address still counts', () => {
  // The empty address is passed over and the title names the file.
  expect(elevationDatasetKey([a, { downloadURL: '', title: 'two' }])).toBe(
    elevationDatasetKey([a, { title: 'two' }]),
  )
  expect(elevationDatasetKey([a, { downloadURL: '', title: 'two' }])).not.toBe(
    elevationDatasetKey([a]),
  )
})
