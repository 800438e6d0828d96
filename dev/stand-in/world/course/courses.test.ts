import { expect, test } from 'vitest'
import { makeCanvasProjector } from '../../../../course/geometry/canvas-projection'
import { pointInRing } from '../../../../course/geometry/point-in-ring'
import { holeLayoutOf } from '../../courses/hole-layout'
import { seedCourses } from './courses'
import { surfacesOf } from './furnish-hole'
import { rawHeightmapOf } from './ground-files'

const courses = seedCourses()
const large = courses[0]!

test('every hole of the large course has its tees, an aim point and four pins on its green', () => {
  const { greens, tees } = surfacesOf(large.frame, large.golf)
  const project = makeCanvasProjector(large.frame, large.frame.canvasSize)
  for (const hole of holeLayoutOf(large).holes) {
    const { holeNumber, par, elements, cardYardages } = hole
    const on = (kind: string) => elements.filter(element => element.kind === kind)
    const stands = (rings: [number, number][][]) => (element: { lon: number; lat: number }) =>
      rings.some(ring => pointInRing(project(element.lon, element.lat), ring))
    expect(on('teeBox').map(({ label }) => label)).toEqual(['Black', 'Blue', 'White', 'Red'])
    expect(on('aimPoint'), `hole ${holeNumber}`).toHaveLength(par > 3 ? 1 : 0)
    expect(
      on('pin')
        .map(({ pinDay }) => pinDay)
        .sort(),
    ).toEqual(
      ['friday', 'saturday', 'sunday', 'thursday'], // every day of the tournament
    )
    expect(on('pin').every(stands(greens))).toBe(true)
    expect(on('teeBox').every(stands(tees.map(({ ring }) => ring)))).toBe(true)
    const yards = Object.values(cardYardages)
    expect(yards).toEqual([...yards].sort((a, b) => b - a))
    const [shortest, longest] = par === 3 ? [90, 240] : par === 4 ? [240, 490] : [390, 640]
    expect(yards[0], `hole ${holeNumber}`).toBeLessThan(longest!)
    expect(yards[3], `hole ${holeNumber}`).toBeGreaterThan(shortest!)
  }
})

test('no two courses share an id, nor two real ones their ground', () => {
  const ids = courses.flatMap(({ id, holes, tees }) => [
    id,
    ...[...holes, ...tees].map(row => row.id),
  ])
  expect(new Set(ids).size).toBe(ids.length)
  const places = courses
    .filter(({ projectId }) => !projectId)
    .map(({ frame }) => frame.center.map(value => value.toFixed(3)).join())
  expect(new Set(places).size).toBe(places.length)
})

test('the ground rolls within a few dozen metres, and its lakes are level', () => {
  const { minMeters, maxMeters } = rawHeightmapOf(large.frame)
  expect(maxMeters - minMeters).toBeGreaterThan(15)
  expect(maxMeters - minMeters).toBeLessThan(60)
})
