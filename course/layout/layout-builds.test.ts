import { expect, test } from 'vitest'
import { generateCourse } from '../../dev/course-rows'
import type { SourceSlot } from '../catalogs/surfaces/source-slots'
import type { Point } from '../geometry/point'
import type { SourceEdit } from '../sources/document/prepared-sources'
import { pointListRefsOf } from '../sources/document/source-refs'
import { applySourcesUpdate, diffSources, noSources } from '../sources/document/sources-update'
import { sourcesFromRows } from '../sources/trace/sources-from-rows'
import type { CourseRows } from '../sources/trace/trace-input'
import { buildLayout, LayoutBuilds } from './layout-builds'
import type { LayoutDocument } from './layout-document'
import { mergeBuildPatch } from './layout-patch'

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

test('a new version that is traced and built on the one before is like one from scratch', async () => {
  const { courseId, input, rows } = generateCourse()
  const tables = Object.entries(rows.map!)
  const map = Object.fromEntries(
    tables.map(([name, { elements }]) => [name, { elements: elements.slice(0, 40) }]),
  )
  const golf = rows.golf!
  const movedGreen = golf.findIndex(({ kind }) => kind === 'green')
  const edited = golf.flatMap((shape, place) => {
    const rings = shape.rings.map(ring => ({
      ...ring,
      points: ring.points.map(([lon, lat]): Point => [lon + 2e-5, lat]),
    }))
    if (place === movedGreen) return [{ ...shape, rings }]
    return shape.kind === 'bunker' && place % 3 === 0 ? [] : [shape]
  })
  const first = { ...rows, map }
  const fewerHouses = { elements: map.buildings!.elements.slice(5) }
  const versions: CourseRows[] = [
    first,
    { ...first, revision: 2, golf: edited },
    { ...first, revision: 3, golf: edited, map: { ...map, buildings: fewerHouses } },
  ]

  const memory = {}
  const builds = new LayoutBuilds()
  let known = noSources
  let merged: LayoutDocument | undefined
  for (const [seq, version] of versions.entries()) {
    const { sources } = await sourcesFromRows(courseId, input, version, memory)
    const told = JSON.stringify(diffSources(known, sources))
    known = applySourcesUpdate(known, JSON.parse(told))
    expect(JSON.stringify(known)).toBe(JSON.stringify(sources))
    const course = { sources: known, input, layouts: null, ground: null, yardFences: [] }
    builds.receive({ type: seq > 0 ? 'new-version' : 'course', courseKey: seq, course })
    const { patch } = builds.receive({ type: 'build', courseKey: seq, seq, ops: [] })!
    merged = mergeBuildPatch(merged, patch!)

    const fresh = await sourcesFromRows(courseId, input, version)
    expect(JSON.stringify(sources)).toBe(JSON.stringify(fresh.sources))
    const { layout } = buildLayout({ ...course, sources: fresh.sources }, [])
    const all = ({ features, sources, ...rest }: LayoutDocument) =>
      JSON.stringify([features.map(feature => [feature, sources.get(feature.id)]), rest])
    expect(all(merged)).toBe(all(layout!))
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
