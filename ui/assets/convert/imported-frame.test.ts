/*
 * Writes the few bytes that tell an FBX file's upright axis, in binary and as text, and checks
 * where the frame made from them sends the point (0, 0, 1).
 */
import { expect, test } from 'vitest'
import { importedFrame } from './imported-frame'
import { transformPoints } from './mesh-part'

/**
 * The sign follows the axis with the value 1, so a reader that took the wrong property would miss
 * z up, which is 2.
 */
const binary = (axis: number) =>
  `Kaydara FBX Binary  \0UpAxisS\x03\0\0\0intS\x07\0\0\0IntegerS\0\0\0\0I${String.fromCharCode(axis)}\0\0\0\xc1\x08UpAxisSignS\x03\0\0\0intS\x07\0\0\0IntegerS\0\0\0\0I\x01\0\0\0`
const text = (axis: number) =>
  `P: "UpAxis", "int", "Integer", "",${axis}\n P: "UpAxisSign", "int", "Integer", "",1`

test.each([
  { name: 'a binary file with y up', content: binary(1), top: [0, 0, 1] },
  { name: 'a binary file with z up', content: binary(2), top: [0, 1, 0] },
  { name: 'a text file with y up', content: text(1), top: [0, 0, 1] },
  { name: 'a text file with z up', content: text(2), top: [0, 1, 0] },
])('$name: where its z axis leads', ({ content, top }) => {
  // One byte a character: `\xc1` stays a single byte, where UTF-8 would make it two.
  const bytes = Uint8Array.from(content, character => character.charCodeAt(0))
  const moved = transformPoints(Float32Array.of(0, 0, 1), importedFrame('fbx', bytes))
  expect(Array.from(moved, value => value + 0)).toEqual(top)
})
