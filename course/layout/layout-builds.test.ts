import { expect, test } from 'vitest'
import { generateCourse } from '../../dev/course-rows'
import type { SourceSlot } from '../catalogs/surfaces/source-slots'
import type { Point } from '../geometry/point'
import type { SourceEdit } from '../sources/document/document'
import { pointListRefsOf } from '../sources/document/source-refs'
import { sourcesFromRows } from '../sources/trace/sources-from-rows'
import { buildLayout, LayoutBuilds } from './layout-builds'
import { mergeBuildPatch } from './layout-patch'
import type { LayoutDocument } from './records'

test('a build that keeps parts of the one before is like one from scratch', async () => {
  const { courseId, input, rows } = generateCourse()
  const { sources } = await sourcesFromRows(courseId, input, rows)
  const course = { sources, input, layouts: null, ground: null, yardFences: [] }
  const unitIn = (slot: SourceSlot, place = 0) =>
    sources.units.filter(unit => unit.slot === slot)[place]!
  const moved = (slot: SourceSlot, place?: number): SourceEdit => {
    const [pointsId] = pointListRefsOf(unitIn(slot, place).value)
    const { points } = sources.pointLists.find(({ id }) => id === pointsId)!
    const [[x, y], ...others] = points as [Point, ...Point[]]
    return { op: 'points', pointsId: pointsId!, points: [[x + 4, y + 4], ...others] }
  }
  const setting = (key: string, value: unknown): SourceEdit => ({
    op: 'add',
    unitId: key,
    slot: 'groundSettings',
    value: { key, value },
    pointLists: [],
  })
  const edits: SourceEdit[][] = [
    [],
    [moved('osmGolf.fairways')],
    [moved('osmGolf.fairways'), moved('osmCtx.roadLines', 40), moved('osmCtx.houseRings', 7)],
    [
      { op: 'remove', unitId: unitIn('osmGolf.greens').id },
      moved('osmCtx.waterRings'),
      setting('paths.widthM', 3),
      setting('bunkers.style', 'links'),
    ],
    [moved('osmGolf.fringes', 2), moved('osmGolf.tees'), moved('groundBands')],
    [],
  ]

  const builds = new LayoutBuilds()
  builds.receive({ type: 'course', courseKey: 1, course })
  let merged: LayoutDocument | undefined
  for (const [seq, ops] of edits.entries()) {
    const { patch } = builds.receive({ type: 'build', courseKey: 1, seq, ops })!
    merged = mergeBuildPatch(merged, patch!)
    const fresh = buildLayout({ ...course }, ops).layout!
    const wanted = textsOf(fresh)
    expect(textsOf(merged).filter((text, index) => text !== wanted[index])).toEqual([])
    expect(merged.features).toHaveLength(fresh.features.length)
    expect(merged.layers).toEqual(fresh.layers)
  }
})

// A new name alone is never told.
const textsOf = ({ features, sources }: LayoutDocument) =>
  features.map(feature => JSON.stringify([{ ...feature, name: '' }, sources.get(feature.id)]))

test('a build that fails halfway leaves the next one whole', async () => {
  const { courseId, input, rows } = generateCourse()
  const { sources } = await sourcesFromRows(courseId, input, rows)
  const course = { sources, input, layouts: null, ground: null, yardFences: [] }
  const fairway = sources.units.find(({ slot }) => slot === 'osmGolf.fairways')!
  const first = buildLayout(course, []).layout!
  expect(buildLayout(course, [{ op: 'unit', unitId: fairway.id, value: {} }]).error).toBeTruthy()
  const { layout, error } = buildLayout(course, [])
  expect(error).toBeNull()
  expect(textsOf(layout!)).toEqual(textsOf(first))
})
