/*
 * Checks which waters get a shore, with what rim, and whether they count as on the course. Lakes
 * and islands carry their water record on the ring, while a river drawn as a line is first turned
 * into an outline.
 */
import { expect, test } from 'vitest'
import type { Ring } from '../geometry/point'
import { markTracedRing, setRingBoundary, setRingWater } from '../sources/document/shape-provenance'
import { courseWaterEdges } from './course-water-edges'
import type { LayoutFeature } from './layout-document'
import type { PreparedCourse } from './prepared-layout-options'

const square = (x: number, side: number): Ring => [
  [x, 0],
  [x + side, 0],
  [x + side, side],
  [x, side],
]
const lake = (x: number) => setRingWater(square(x, 10), { edgeType: 'rocks' })

test('lakes, islands and rivers drawn as lines have shores, on the course or off it', () => {
  const line = setRingWater(
    [
      [0, 50],
      [60, 50],
    ],
    { edgeType: 'wall' },
  )
  const river = markTracedRing(
    { surface: 'river', renderType: 'line', points: line, strokeWidth: 4 } as LayoutFeature,
    line,
    'waterway',
  )
  // The plain square has no water record and gets no shore, so five waters give four results.
  const waters = {
    waterRings: [lake(0), lake(500), square(20, 9)],
    waterIslandRings: [lake(30)],
  }
  const course = (courseBoundary?: Ring[]) =>
    courseWaterEdges({ osmCtx: waters, osmGolf: { courseBoundary } } as PreparedCourse, [river])

  // Spans x from -10 to 90, which leaves out the lake at 500.
  const played = course([setRingBoundary(square(-10, 100), { inner: false, origin: 'osm' })])
  expect(played.map(({ rim, onCourse }) => [rim, onCourse])).toEqual([
    ['natural', true],
    ['natural', false],
    ['wall', true],
    ['natural', true],
  ])
  // Inner boundaries are dropped. With no outer one left, even the lake at 500 counts as on the
  // course.
  const inner = setRingBoundary(square(900, 9), { inner: true, origin: 'osm' })
  expect(course([inner]).every(({ onCourse }) => onCourse)).toBe(true)

  // The copy has lost its link to the traced line, so the callback has to supply the water record.
  const received = structuredClone(river)
  const shores = courseWaterEdges({ osmCtx: {} } as PreparedCourse, [received], feature =>
    feature === received ? { edgeType: 'reeds' } : undefined,
  )
  expect(shores).toMatchObject([{ rim: 'natural', reed: expect.arrayContaining([1]) }])
})
