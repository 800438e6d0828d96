/*
 * Runs small hand-made courses through `encodePreparedSources` and checks the layout that
 * `projectSourcesToLayout` makes of them. The tests look at what a user of the layout relies on:
 * ids that stay the same from build to build, settings that end up as looks on point lists, hole
 * layouts, and the link from each tested shape back to its units. One test goes through
 * `LayoutBuilds` instead and follows a sequence of numbered builds and their patches. The last one
 * takes a generated course and compares shapes built as a part with the same shapes in the full
 * build.
 */
import { expect, test } from 'vitest'
import { generateCourse } from '../../dev/course-rows'
import type { Point, Ring } from '../geometry/point'
import { decodePreparedSources } from '../sources/document/decode-sources'
import { encodePreparedSources } from '../sources/document/encode-sources'
import type { PreparedSources, SourceEdit } from '../sources/document/prepared-sources'
import { setRingLook } from '../sources/document/shape-provenance'
import { pointListRefsOf } from '../sources/document/source-refs'
import { emptyGolf } from '../sources/golf/golf-stage'
import type { LandcoverRing, Landmark, OsmCtx, OsmGolf, RoadLine } from '../sources/map/map-context'
import { sourcesFromRows } from '../sources/trace/sources-from-rows'
import type { TraceInput } from '../sources/trace/trace-input'
import { applyGroundSettingsToLooks } from './ground-setting-looks'
import { type BuildCourse, LayoutBuilds } from './layout-builds'
import type { HoleLayout, LayoutDocument } from './layout-document'
import { mergeBuildPatch } from './layout-patch'
import { type PreparedCourse, sharedEdgesOf } from './prepared-layout-options'
import { projectSourcesToLayout } from './project-sources'

const input: TraceInput = {
  center: [8.9, 49.1],
  canvasSize: 1000,
  outerCanvasSize: 2000,
  osmShiftMeters: null,
}

/**
 * The first point is the corner that was asked for, and several tests find a ring's point list
 * again by the x of that corner. The ring is not closed by repeating its first point.
 */
const square = (x: number, y: number, side = 20): Ring => [
  [x, y],
  [x + side, y],
  [x + side, y + side],
  [x, y + side],
]

/**
 * Starts from empty golf, so a test names only the lists it needs.
 */
const course = (golf: Partial<OsmGolf> = {}, osmCtx: Partial<OsmCtx> = {}, more = {}) =>
  encodePreparedSources({ osmCtx, osmGolf: { ...emptyGolf(), ...golf }, ...more })

const idsOf = ({ features }: LayoutDocument) => features.map(({ id }) => id)

test('shapes are named after what they were drawn from, and repeats are numbered', () => {
  const road = (points: Point[]): RoadLine => ({ surface: 'road', isBridge: false, points })
  const beach = square(700, 700)
  const cover: LandcoverRing = { surface: 'beach', source: 'beach', points: beach }
  const landmark = (type: string): Landmark => ({ type, source: 'map', point: [5, 5] })
  // The copied cover is a record of its own but shares the ring `beach`, so two units refer to one
  // point list. That is what makes the second shape need `~2`, and why the first shape's source
  // names both units.
  const sources = course(
    { greens: [square(100, 100)], holes: [] },
    {
      landcoverRings: [cover, { ...cover }],
      roadLines: [
        road([
          [0, 500],
          [900, 500],
        ]),
      ],
      landmarks: [landmark('bus_stop'), landmark('fountain')],
    },
  )
  const layout = projectSourcesToLayout(sources, { input })
  const beachId = sources.pointLists.find(({ points }) => points[0]![0] === 700)!.id
  const ids = idsOf(layout)
  expect(ids).toContain(`${beachId}:landcover-area`)
  expect(ids).toContain(`${beachId}:landcover-area~2`)
  // A landmark has no point list, so its unit's id names the shape. The bus stop at place 0 draws
  // nothing, yet the fountain keeps its own place 1.
  expect(ids).toContain('osmCtx.landmarks#1:landmark')
  expect(ids).not.toContain('osmCtx.landmarks#0:landmark')
  expect(layout.sources.get(`${beachId}:landcover-area`)).toEqual({
    pointsId: beachId,
    unitIds: ['osmCtx.landcoverRings#0', 'osmCtx.landcoverRings#1'],
    role: 'landcover-area',
    editable: true,
  })
  // The features lie in the order of the layers and, within a layer, in the order of its
  // `featureIds`.
  expect(layout.layers.flatMap(({ featureIds }) => featureIds)).toEqual(ids)
  for (const { layerId, id } of layout.features) {
    expect(layout.layers.find(layer => layer.id === layerId)!.featureIds).toContain(id)
  }
  expect(idsOf(projectSourcesToLayout(sources, { input }))).toEqual(ids)
})

test("a shape's own setting wins over the course's, and one without a value clears the look", () => {
  const [first, second] = [square(0, 0), square(50, 50)]
  // The look hangs on the ring itself, so it has to be set before `course` encodes the ring.
  setRingLook(second, { bunkerLipCm: 20 })
  const plain = course({ bunkers: [first, second] })
  // With no settings among the units the very same object comes back, not an equal copy.
  expect(applyGroundSettingsToLooks(plain)).toBe(plain)
  const [a, b] = plain.pointLists
  const withSettings = (...values: object[]): PreparedSources => ({
    ...plain,
    units: [
      ...plain.units,
      ...values.map((value, index) => ({
        id: `s${index}`,
        slot: 'groundSettings' as const,
        value,
      })),
    ],
  })
  // The first list has `links` of its own, which beats the course's `desert`. The second takes
  // `desert`, and the null lip height removes its 20 cm. The key `constructor` is one that plain
  // objects inherit, so it must not be mistaken for a known setting.
  const looks = applyGroundSettingsToLooks(
    withSettings(
      { key: 'bunkers.style', value: 'links', shape: a!.id },
      { key: 'bunkers.style', value: 'desert' },
      { key: 'bunkers.lipCm', value: null },
      { key: 'constructor', value: 1 },
    ),
  ).pointLists.map(({ look }) => look)
  expect(looks).toEqual([{ bunkerStyle: 'links' }, { bunkerStyle: 'desert' }])
  const cleared = applyGroundSettingsToLooks(withSettings({ key: 'bunkers.lipCm', value: null }))
  // When the last value of a look goes, the `look` field has to go too instead of staying behind
  // as an empty object.
  expect('look' in cleared.pointLists.find(({ id }) => id === b!.id)!).toBe(false)
})

const buildCourse = (sources: PreparedSources, more: Partial<BuildCourse> = {}): BuildCourse => ({
  sources,
  input,
  layouts: null,
  ground: null,
  yardFences: [],
  ...more,
})

test('the builds of a course tell what changed since the last good one', () => {
  const sources = course({ fairways: [square(100, 100, 80)], greens: [square(300, 300)] })
  const builds = new LayoutBuilds()
  let seq = 0
  // `seq` also counts the builds that get no answer. The two early calls use up 1 and 2, so the
  // first real result carries 3.
  const build = (ops: SourceEdit[] = [], courseKey = 7) =>
    builds.receive({ type: 'build', courseKey, seq: ++seq, ops })
  // No course has arrived yet, and below, key 8 is not the course that was sent. Both builds go
  // unanswered.
  expect(build()).toBeUndefined()
  builds.receive({ type: 'course', courseKey: 7, course: buildCourse(sources) })
  expect(build([], 8)).toBeUndefined()

  const first = build()!
  expect(first).toMatchObject({ seq: 3, courseKey: 7, error: null })
  expect(JSON.parse(first.golfJson!).greens).toHaveLength(1)
  const again = build()!
  // Null for `order` and `layers` means that they are unchanged, and the golf is left out
  // altogether when it is the same as before.
  expect(again.patch).toMatchObject({ features: [], sources: [], order: null, layers: null })
  expect(again).not.toHaveProperty('golfJson')

  // An edit that does not fit is reported as a result with an error, not thrown. The next build is
  // still compared with the last good one.
  const failed = build([{ op: 'remove', unitId: 'gone' }])!
  expect(failed).toEqual({
    seq: 5,
    courseKey: 7,
    patch: null,
    error: 'Source edit: source_unit_not_found (gone)',
    code: 'edit-does-not-fit',
  })

  // The fairway runs from 100 to 180, so its corner at index 2 is (180, 180). Moving it by 9 gives
  // x = 189, the number looked for in the golf that is sent again.
  const fairway = sources.pointLists.find(({ points }) => points[0]![0] === 100)!
  const points = fairway.points.map(([x, y], index): Point => [index === 2 ? x + 9 : x, y])
  const moved = build([{ op: 'points', pointsId: fairway.id, points }])!
  expect(moved.patch!.features.map(({ id }) => id)).toEqual([`${fairway.id}:golf-area`])
  expect(moved.golfJson).toContain('189')

  // Patches have to be merged in the order of their builds, starting from null. The result must
  // have the points of a layout projected afresh from the edited sources.
  const whole = mergeBuildPatch(mergeBuildPatch(null, first.patch!), moved.patch!)
  const edited = {
    ...sources,
    pointLists: sources.pointLists.map(l => (l === fairway ? { ...l, points } : l)),
  }
  const fresh = projectSourcesToLayout(edited, { input })
  expect(whole.features.map(({ points }) => points)).toEqual(
    fresh.features.map(({ points }) => points),
  )
})

test('holes come from the stored layouts, or take their par from the card', () => {
  const holeElementMoves = [
    { key: 'pin-1', lon: 8.9, lat: 49.1, added: { holeNumber: 3, kind: 'pin' as const } },
    { key: 'pin-2', lon: 8.9, lat: 49.1, added: { holeNumber: 4, kind: 'pin' as const } },
  ]
  // The card knows hole 3 only, so hole 4 falls back to par 4 and handicap index 0.
  const furnished = {
    ...input,
    holeElementMoves,
    holes: [{ number: 3, par: 5, handicapIndex: 11 }],
  }
  const { layouts } = projectSourcesToLayout(course(), { input: furnished })
  // Both pins lie at the course's center, which is the middle of the 1000 wide canvas: (500, 500).
  expect(layouts).toMatchObject([
    { holeNumber: 3, par: 5, handicapIndex: 11, pins: [{ x: 500, y: 500 }] },
    { holeNumber: 4, par: 4, handicapIndex: 0 },
  ])
  const stored = layouts.slice(0, 1)
  // Stored layouts come back as the same array. Hole 4 is not added to them although the element
  // moves would create it.
  expect(projectSourcesToLayout(course(), { input: furnished, layouts: stored }).layouts).toBe(
    stored,
  )

  const withoutTees = [{ holeNumber: 1, par: 4 }] as HoleLayout[]
  expect(projectSourcesToLayout(course(), { input, layouts: withoutTees }).layouts).toBe(
    withoutTees,
  )
})

test('a stream cut at a lake keeps its shape’s id and says which of its nodes are the stream’s', () => {
  // The nodes are 100 apart and the lake covers x from 250 to 350, so only node 3 at x = 300 lies
  // in the water. The first piece keeps nodes 0, 1 and 2 and ends in a point made by the cut,
  // which has no node in the line and therefore gets null.
  const line: Point[] = [0, 100, 200, 300, 400, 500, 600].map(x => [x, 350])
  const stream = { surface: 'river' as const, kind: 'stream', points: line }
  const sources = course({}, { waterRings: [square(250, 300, 100)], waterwayLines: [stream] })
  const id = sources.pointLists.find(({ points }) => points.length === line.length)!.id
  const { sources: from } = projectSourcesToLayout(sources, { input })
  const pieces = [...from].filter(([, { pointsId }]) => pointsId === id)
  expect(pieces.map(([feature]) => feature)).toEqual([
    `${id}:waterway:piece`,
    `${id}:waterway:piece~2`,
  ])
  expect(pieces[0]![1]).toMatchObject({ editable: true, piece: true, pieceNodes: [0, 1, 2, null] })
})

test('shapes built alone come out as in the whole course, so that they can take their places', async () => {
  const { courseId, input: whole, rows } = generateCourse()
  const { sources } = await sourcesFromRows(courseId, whole, rows)
  const prepared = decodePreparedSources(sources).prepared as unknown as PreparedCourse
  const { osmGolf, osmCtx } = prepared
  const { waterIslandRings, waterRings: lakeRings, bridges } = osmCtx
  // A part cannot know its neighbours, so the shared edges and the surroundings are taken from the
  // whole course.
  const partOf = {
    sharedEdges: sharedEdgesOf(whole, prepared, null),
    around: { osmGolf, waterIslandRings, lakeRings, bridges },
  }
  const full = projectSourcesToLayout(sources, { input: whole })
  // Their names are numbered through the build.
  const shapesOf = ({ features, sources: from }: LayoutDocument, unitIds: Set<string>) =>
    features.flatMap(feature => {
      // Shapes without a source are left out, since no unit can claim them. The source is compared
      // along with the shape.
      const source = from.get(feature.id)
      return source?.unitIds.some(id => unitIds.has(id)) ? [{ ...feature, name: '', source }] : []
    })

  const slots = [
    ...['osmGolf.greens', 'osmGolf.fairways', 'osmGolf.bunkers', 'osmGolf.tees'],
    ...['osmCtx.roadLines', 'osmCtx.houseRings', 'osmCtx.waterRings', 'osmCtx.waterwayLines'],
  ]
  for (const slot of slots) {
    const inSlot = sources.units.filter(unit => unit.slot === slot)
    // Takes at most nine entries spread over the slot: of 20 entries every third is taken, which
    // makes seven.
    const some = inSlot.filter((_, place) => place % Math.ceil(inSlot.length / 9) === 0)
    const lists = new Set(some.flatMap(({ value }) => pointListRefsOf(value)))
    // An outline may serve units in several slots, and a shape's source names all of them, so each
    // unit that uses a chosen list has to come along.
    const units = sources.units.filter(({ value }) =>
      pointListRefsOf(value).some(id => lists.has(id)),
    )
    const pointLists = sources.pointLists.filter(({ id }) => lists.has(id))
    const part = projectSourcesToLayout(
      { ...sources, units, pointLists },
      { input: whole, options: { partOf } },
    )
    const ids = new Set(units.map(({ id }) => id))
    const alone = shapesOf(part, ids)
    // Without this, two empty lists would pass as equal.
    expect(alone.length).toBeGreaterThan(0)
    expect(alone).toEqual(shapesOf(full, ids))
  }
})
