/*
 * Checks how a file name becomes an asset name and which stored values are read as collision
 * materials.
 */
import { expect, test } from 'vitest'
import { assetNameFromFile, collisionMaterialOf, collisionSurfaceOf } from './custom-assets'

// "config" has six letters, too many for an extension, so it stays.
test.each([
  ['Bench (old).FBX', 'Bench (old)'],
  ['.glb', 'Asset'],
  ['  two\t\u0007 words .gltf', 'two words'],
  ['oak.tar.gz', 'oak.tar'],
  ['oak.config', 'oak.config'],
  ['x'.repeat(100), 'x'.repeat(80)],
])('the file %j gives the name %j', (file, name) => {
  expect(assetNameFromFile(file)).toBe(name)
})

// "constructor" must not be found through the object's prototype.
test('only known materials are read, older names included', () => {
  expect(['stone', 'none', 'glass', 'constructor', 3].map(collisionMaterialOf)).toEqual([
    'rock',
    'none',
    undefined,
    undefined,
    undefined,
  ])
  expect(collisionSurfaceOf('none')).toBeUndefined()
})
