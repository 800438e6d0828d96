/*
 * Pins down the framing, counting, path and wording rules of the joining maps with figures small
 * enough to work out by hand. One square serves as every shape, and the map built from it feeds
 * both the framing and the counting test.
 */
import { expect, test } from 'vitest'
import type { JoinMap } from '../../../server/types/directory-ue5'
import {
  areaAround,
  countChanges,
  courseArea,
  designVersionLine,
  ringsPath,
  treeCirclesPath,
} from './join-rules'
import { countShapes } from './join-tables'

const square: [number, number][] = [
  [0, 0],
  [0.02, 0],
  [0.02, 0.01],
  [0, 0.01],
]
const map: JoinMap = {
  shapes: [
    { id: 'a', kind: 'green', change: 'added', rings: [square] },
    { id: 'b', kind: 'rough', change: 'kept', rings: [square] },
  ],
  holes: { now: [], after: [] },
}

test('a course is framed by its tees and pins, or else by its shapes', () => {
  expect(areaAround([], 10)).toBeNull()
  // Without holes the square sets the frame: half its width, about 1113.2 m, beats half its height
  // of 552.7 m, and the margin adds 120 m.
  expect(courseArea(map)).toEqual({ lon: 0.01, lat: 0.005, radiusM: expect.closeTo(1233.2, 1) })
  const hole = {
    number: 1,
    par: 4,
    tees: [[1, 0]],
    pins: [[1, 0.01]],
  } as JoinMap['holes']['now'][0]
  // The hole lies far from the square, so a centre at longitude 1 shows that shapes stop counting
  // once there are tees or pins.
  const played = courseArea({ ...map, holes: { now: [], after: [hole] } })
  expect(played).toEqual({ lon: 1, lat: 0.005, radiusM: expect.closeTo(552.7 + 120, 1) })
})

test('every change is counted, and shapes are named by their number', () => {
  expect(countChanges(map)).toEqual({
    added: 1,
    replaced: 0,
    cut: 0,
    merged: 0,
    removed: 0,
    kept: 1,
  })
  expect(countShapes('water', 1)).toBe('1 lake or river')
  expect(countShapes('water', 3)).toBe('3 lakes and rivers')
  expect(countShapes('pond', 2)).toBe('2 ponds')
})

test('rings and crowns become paths', () => {
  const project = (lon: number, lat: number): [number, number] => [lon * 100, lat * 100]
  // The second ring has two points and encloses nothing, so it is left out.
  expect(ringsPath([square.slice(0, 3), square.slice(0, 2)], project)).toBe(
    'M0.00 0.00L2.00 0.00L2.00 1.00Z',
  )
  // A crown of 8 m is 4 m in radius, or 2 px at 0.5 px per metre, so the path starts at 98.
  expect(treeCirclesPath([[1, 1, 8]], project, 0.5, 1)).toBe(
    'M98.00 100.00a2.00 2.00 0 1 0 4.00 0a2.00 2.00 0 1 0 -4.00 0',
  )
})

test('a version says only what is known of it', () => {
  const version = { versionNumber: 3, at: '2026-04-02T12:00:00Z', holesLaidOut: 1, shapes: null }
  expect(designVersionLine({ ...version, lastImport: true })).toMatch(
    /^Version 3 · .*2026.* · 1 hole laid out · what your UE5 course plays$/,
  )
})
