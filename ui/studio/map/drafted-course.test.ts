import { expect, test } from 'vitest'
import type { LayerChange, SourceEdit } from '../../../course/draft/changes/draft-change'
import type { Point, Ring } from '../../../course/geometry/point'
import { projectSourcesToLayout } from '../../../course/layout/project-sources'
import type { LayoutBase } from '../../../course/layout/rebuild-layout-doc'
import { encodePreparedSources } from '../../../course/sources/document/encode-sources'
import { setRingShape } from '../../../course/sources/document/shape-provenance'
import { emptyGolf } from '../../../course/sources/golf/golf-stage'
import type { EditorInput } from '../../../server/types/directory-course'
import { alignedBase, createDraftedCourseBuilder } from './drafted-course'

const frame = {
  center: [8.9, 49.1] as Point,
  canvasSize: 1000,
  outerCanvasSize: 1000,
  osmShiftMeters: { x: 1, y: 1 },
}
const input: EditorInput = { ...frame, title: '', holes: [] }
const square = (x: number): Ring => [
  [x, 100],
  [x + 20, 100],
  [x + 20, 120],
  [x, 120],
]

//  100 ┌──┐ mapped     300 ┌──┐ drawn by a player
function testCourse(offset?: { x: number; y: number }) {
  const drawn = setRingShape(square(300), { shapeId: 's', ring: 0, origin: 'player' })
  const sources = encodePreparedSources({
    osmGolf: { ...emptyGolf(), greens: [square(100), drawn] },
  })
  const course = { sources, input, layouts: null, ground: null, yardFences: [] }
  const stored = projectSourcesToLayout(sources, { input })
  const base = alignedBase({ ...course, scenery: null, frame }, stored, 'parkland', offset)
  return { base, lists: sources.pointLists.map(({ id }) => id) }
}

const places = ({ shapes }: { shapes: LayoutBase['doc'] }) =>
  shapes.features.map(({ points }) => Math.round(points[0]![0]))

const moveTo = (pointsId: string, x: number): SourceEdit => ({
  op: 'points',
  pointsId,
  points: square(x),
})

test('edits are laid over the course, each batch once', () => {
  const { base, lists } = testCourse()
  const read = createDraftedCourseBuilder()
  const [first] = lists
  const batches = [[moveTo(first!, 150)], [moveTo(first!, 180)]]
  expect(read(base, [], [], 'parkland').sources).toBe(base.sources)
  expect(places(read(base, batches.slice(0, 1), [], 'parkland'))).toEqual([150, 300])
  const both = read(base, batches, [], 'parkland')
  expect(places(both)).toEqual([180, 300])
  expect(both.golf!.greens.map(ring => ring[0]![0])).toEqual([180, 300])
  // Equal water edits are no reason to build again.
  const water = (): LayerChange[] => [
    { op: 'water', waterId: 'w', field: 'kind', value: 'lake', from: null },
  ]
  expect(read(base, batches, water(), 'parkland')).toBe(read(base, batches, water(), 'parkland'))
  expect(places(read(base, batches.slice(0, 1), [], 'parkland'))).toEqual([150, 300])
})

test('edits of a shape that somebody deleted leave all others in place', () => {
  const { base, lists } = testCourse()
  const read = createDraftedCourseBuilder()
  const batches = [[moveTo('gone', 1)], [moveTo(lists[0]!, 150)]]
  const drafted = read(base, batches, [], 'parkland')
  expect(places(drafted)).toEqual([150, 300])
  expect(drafted).toMatchObject({ isPartial: true })
  const more = read(base, [...batches, [moveTo(lists[1]!, 400)]], [], 'parkland')
  expect(places(more)).toEqual([150, 400])
  expect(more).toMatchObject({ isPartial: true })
  const removed: SourceEdit = { op: 'remove', unitId: 'gone too' }
  expect(read(base, [[removed]], [], 'parkland')).not.toHaveProperty('isPartial')
})

test("the draft's alignment moves what the map brought, and nothing that players drew", () => {
  const { base, lists } = testCourse({ x: 11, y: 1 })
  expect(places({ shapes: base.doc })).toEqual([110, 300])
  const drafted = createDraftedCourseBuilder()(base, [[moveTo(lists[1]!, 400)]], [], 'parkland')
  expect(places(drafted)).toEqual([110, 400])
})

test('a measured roof that was given up for another comes back with its outlines', () => {
  const roofFaces = [{ points: square(100), heights: [5, 5, 5, 5] }]
  const house = { points: square(100), type: 'house' as const, source: 'map', roofFaces }
  const sources = encodePreparedSources({ osmCtx: { houseRings: [house] } })
  const stored = projectSourcesToLayout(sources, { input })
  const course = { sources, input, layouts: null, ground: null, scenery: null, frame }
  const base = alignedBase(course, stored, 'parkland', undefined)
  const [{ id: unitId, value } = { id: '', value: null }] = sources.units
  const { roofFaces: _, ...plain } = value as Record<string, unknown>
  const batches = [plain, value].map((value): SourceEdit[] => [{ op: 'unit', unitId, value }])
  const read = createDraftedCourseBuilder()
  expect(read(base, batches.slice(0, 1), [], 'parkland').shapes.features[0]).not.toHaveProperty(
    'roofFaces',
  )
  const back = read(base, batches, [], 'parkland')
  expect(back.error).toBeUndefined()
  expect(back.shapes.features).toEqual(stored.features)
})
