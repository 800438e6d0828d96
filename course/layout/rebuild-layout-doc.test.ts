/*
 * Holds the quick partial rebuild against the full build: after the same edits, both have to give
 * the same shapes. A generated course is built once and shared by all tests as `course` and
 * `base`, which they leave unchanged. `build` sends edits through the full builder, `rebuild`
 * through `rebuildLayoutDoc`, and `differences` names the shapes on which the two disagree. It
 * says nothing about paint order, so the tests that care about order compare layers themselves.
 * Tests about the first shape of a kind make a poorer base first and then add the missing shapes.
 */
import { beforeAll, expect, test } from 'vitest'
import { generateCourse } from '../../dev/course-rows'
import type { SourceSlot } from '../catalogs/surfaces/source-slots'
import type { Point, Ring } from '../geometry/point'
import { seededRandom } from '../geometry/seeded-random'
import { applySourceEdits } from '../sources/document/apply-source-edits'
import type { SourceEdit, SourceUnit } from '../sources/document/prepared-sources'
import { pointListRefsOf } from '../sources/document/source-refs'
import { sourcesFromRows } from '../sources/trace/sources-from-rows'
import { type BuildCourse, buildLayout } from './layout-builds'
import type { LayoutDocument, LayoutLayer } from './layout-document'
import { type LayoutBase, rebuildLayoutDoc } from './rebuild-layout-doc'

let course: BuildCourse
let base: LayoutBase

beforeAll(async () => {
  const { courseId, input, rows } = generateCourse()
  const { sources } = await sourcesFromRows(courseId, input, rows)
  course = { sources, input, layouts: null, ground: null, yardFences: [] }
  // `build` reads `course`, so that has to be set by now. The base takes over the hole layouts of
  // this build, and its input object stays the same in all tests, so what the rebuilds remember
  // for the course carries over from test to test.
  const doc = build()
  base = { sources, input, layouts: doc.layouts, ground: 'parkland', doc, yardFences: [] }
})

function build(...edits: SourceEdit[]): LayoutDocument {
  const { layout, error } = buildLayout(course, edits, 'parkland')
  // A failed build has to stop the test here, before a missing layout is compared.
  if (!layout) throw new Error(error)
  return layout
}

/**
 * Edits are applied to the untouched base each time and do not add up between calls.
 */
const rebuild = (...edits: SourceEdit[]) =>
  rebuildLayoutDoc(base, applySourceEdits(base.sources, edits))

const unitsIn = (slot: SourceSlot) => base.sources.units.filter(unit => unit.slot === slot)
/**
 * Looks only at the first point list that the unit refers to.
 */
const listOf = ({ value }: SourceUnit) => {
  const [id] = pointListRefsOf(value)
  return base.sources.pointLists.find(list => list.id === id)!
}

/** Ground beside an edited surface keeps its old curve until the course is opened again. */
const isGroundBeside = (id: string) => id.endsWith(':ground-band')

/** The shapes that are drawn otherwise or come from elsewhere; names count through a build. */
function differences(part: LayoutDocument, whole: LayoutDocument): string[] {
  // Comparing JSON text makes an undefined field equal to an absent one.
  const textsOf = ({ features, sources }: LayoutDocument) =>
    new Map(
      features.map(feature => [
        feature.id,
        JSON.stringify([{ ...feature, name: '' }, sources.get(feature.id)]),
      ]),
    )
  const [drawn, expected] = [textsOf(part), textsOf(whole)]
  const ids = new Set([...drawn.keys(), ...expected.keys()])
  // An id that only one layout has is reported too, because its text is undefined on the other
  // side.
  return [...ids].filter(id => drawn.get(id) !== expected.get(id))
}

/**
 * One seeded sequence serves all tests, so the picks repeat from run to run but depend on which
 * tests have drawn before. A test that runs alone may move another node.
 */
const random = seededRandom(4)
const anyOf = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)]!

function moveNode(unit: SourceUnit): SourceEdit {
  const { id, points, curve } = listOf(unit)
  const node = Math.floor(random() * points.length)
  // Shifts the node by up to 3 along a diagonal: a draw of 0.75 gives 1.5, so (10, 10) becomes
  // (11.5, 8.5). The curve is passed on unchanged.
  const by = random() * 6 - 3
  const moved = points.map(([x, y], index): Point => (index === node ? [x + by, y - by] : [x, y]))
  return { op: 'points', pointsId: id, points: moved, curve }
}

const square = (x: number, y: number, side: number): Ring => [
  [x, y],
  [x + side, y],
  [x + side, y + side],
  [x, y + side],
]

/**
 * The slot's name serves as the unit's id, so one set of edits can add just one shape to each
 * slot. `value` wraps the reference to the points for slots whose entries hold more than an
 * outline.
 */
const add = (
  slot: SourceSlot,
  points: Ring,
  value: (ref: object) => unknown = ref => ref,
): SourceEdit =>
  ({
    op: 'add',
    unitId: slot,
    slot,
    value: value({ $pts: `${slot} points` }),
    pointLists: [{ id: `${slot} points`, points }],
  }) as const

/**
 * Without a shape the setting holds for the whole course, and `shape` is then left out of the
 * value.
 */
const setting = (key: string, value: string | number | boolean, shape?: string): SourceEdit => ({
  op: 'add',
  unitId: `${key} ${shape}`,
  slot: 'groundSettings',
  value: { key, value, ...(shape && { shape }) },
  pointLists: [],
})

const retyped = ({ value }: SourceUnit) => ({ surface: 'deep_rough', points: value })

const slotsWithOutlines = [
  'osmCtx.houseRings',
  'osmCtx.roadLines',
  'osmCtx.waterRings',
  'osmCtx.waterIslandRings',
  'osmCtx.waterwayLines',
  'osmCtx.landcoverRings',
  'osmCtx.infrastructureLines',
  'osmCtx.bridges',
  'osmGolf.tees',
  'osmGolf.greens',
  'osmGolf.fairways',
  'osmGolf.bunkers',
  'osmGolf.fringes',
  'osmGolf.hazards',
  'osmGolf.holes',
  'osmGolf.courseBoundary',
  'osmGolf.islands.fairways',
  'osmGolf.semiRoughs',
  'groundBands',
  'parkingTiers',
] as const

test.each(slotsWithOutlines)('after a node of %s has moved, a part equals the whole', slot => {
  // The generated course needs at least one entry in each of these slots, or there is nothing to
  // pick.
  const edit = moveNode(anyOf(unitsIn(slot)))
  const found = differences(rebuild(edit), build(edit))
  // Ground bands are the exception, because an edit to that slot draws its ground layers anew as a
  // whole.
  expect(found.filter(id => slot === 'groundBands' || !isGroundBeside(id))).toEqual([])
})

test('so it does after shapes are drawn, deleted, retyped and set', () => {
  const bunker = unitsIn('osmGolf.bunkers')[5]!
  const fairway = unitsIn('osmGolf.fairways')[2]!
  const boundary = unitsIn('osmGolf.courseBoundary')[0]!
  // Any cutout will do to find a `hazardKey`. The first feature with that key then leads to the
  // unit that one of the edits removes.
  const { hazardKey } = base.doc.features.find(({ hazardCutout }) => hazardCutout)!
  const lakeWithIsland = base.doc.features.find(feature => feature.hazardKey === hazardKey)!
  const [lakeId] = base.doc.sources.get(lakeWithIsland.id)!.unitIds
  // Each inner list is tried on its own against the base. The two that add `u` hand the fairway's
  // outline to another slot by reusing its reference, so they bring no point lists.
  const edits: SourceEdit[][] = [
    [add('osmGolf.bunkers', square(900, 900, 12))],
    [add('groundBands', square(700, 700, 40), points => ({ surface: 'pine_straw', points }))],
    [add('osmCtx.waterRings', square(800, 800, 60))],
    [{ op: 'remove', unitId: bunker.id }],
    [{ op: 'remove', unitId: unitsIn('osmGolf.greens')[3]!.id }],
    [{ op: 'remove', unitId: unitsIn('groundBands')[1]!.id }],
    [{ op: 'remove', unitId: unitsIn('osmCtx.waterRings')[3]!.id }],
    [{ op: 'remove', unitId: lakeId! }],
    [
      { op: 'add', unitId: 'u', slot: 'osmGolf.greens', value: fairway.value, pointLists: [] },
      { op: 'remove', unitId: fairway.id },
    ],
    [
      { op: 'add', unitId: 'u', slot: 'groundBands', value: retyped(fairway), pointLists: [] },
      { op: 'remove', unitId: fairway.id },
    ],
    [setting('paths.widthM', 4)],
    [setting('bunkers.style', 'links')],
    [setting('bunkers.lipCm', 30, listOf(bunker).id)],
    [setting('boundary.mode', 'inner', listOf(boundary).id)],
  ]
  for (const edit of edits) {
    const what = JSON.stringify(edit).slice(0, 100)
    // The start of the edit's text heads both lists, so a failure shows which edit it belongs to.
    expect([what, ...differences(rebuild(...edit), build(...edit))]).toEqual([what])
  }
})

test("the ground's cover and its order follow their settings at once", () => {
  // The squares span x from 700 to 740 and from 710 to 750. They overlap, so it matters which is
  // painted last.
  const drawn = ['a', 'b'].map(
    (id, place): SourceEdit => ({
      op: 'add',
      unitId: id,
      slot: 'groundBands',
      value: { surface: 'desert', points: { $pts: `${id}-points` } },
      pointLists: [{ id: `${id}-points`, points: square(700 + 10 * place, 700, 40) }],
    }),
  )
  const sources = applySourceEdits(base.sources, drawn)
  const { layout: doc } = buildLayout({ ...course, sources }, [], 'parkland')
  // The bands belong to the base here, so each setting has to reach shapes that are already drawn.
  const opened = { ...base, sources, doc: doc! }
  for (const edit of [
    setting('desert.plantCoverPct', 20),
    setting('desert.rockCoverPct', 9, 'a-points'),
    setting('ground.paintRank', 5, 'a-points'),
  ]) {
    const part = rebuildLayoutDoc(opened, applySourceEdits(sources, [edit]))
    const { layout: whole } = buildLayout({ ...course, sources }, [edit], 'parkland')
    // Makes sure that the setting changed something, as two untouched layouts would agree as well.
    expect(part).not.toEqual(doc)
    expect(differences(part, whole!)).toEqual([])
    const order = ({ layers }: LayoutDocument) => layers.map(({ featureIds }) => featureIds)
    expect(order(part)).toEqual(order(whole!))
  }
})

test.each([0, 1])('what lies on the golf takes its place also as the first of its kind', half => {
  const drawn = ({ layers }: LayoutDocument) => layers.filter(layer => layer.featureIds.length > 0)
  const names = (doc: LayoutDocument) => drawn(doc).map(({ name }) => name)
  const all = names(base.doc)
  const onGolf = drawn(base.doc)
    .slice(all.indexOf('OSM Parking'))
    // Golf on islands, also those of hazards, would go elsewhere without them.
    .filter(({ id, name }) => id.endsWith('#1') && !/Islands|Hazards|Penalty/.test(name))
  // The two runs take the layers at even and at odd places, so together they cover each of
  // `onGolf` while its neighbours in that list stay.
  const missing = onGolf.filter((_, place) => place % 2 === half)
  const units = missing.flatMap(({ featureIds }) =>
    featureIds.flatMap(id => base.doc.sources.get(id)?.unitIds ?? []),
  )
  const edits = [...new Set(units)].map((unitId): SourceEdit => ({ op: 'remove', unitId }))
  const without = { ...base, doc: build(...edits), sources: applySourceEdits(base.sources, edits) }
  // At least five layers have to be gone, or the rebuild would have little to put back in place.
  expect(drawn(without.doc).length).toBeLessThan(all.length - 4)
  expect(names(rebuildLayoutDoc(without, base.sources))).toEqual(all)
})

test.each([['beach'], ['rocks'], ['gravel', 'dirt', 'rocks', 'beach']])(
  'the first %s of a course lies on its rough, not under it',
  (...surfaces) => {
    const edits = surfaces.map(
      (surface, place): SourceEdit => ({
        op: 'add',
        unitId: surface,
        slot: 'osmCtx.landcoverRings',
        value: { surface, source: 'drawn', points: { $pts: surface } },
        pointLists: [{ id: surface, points: square(700 + 50 * place, 700, 40) }],
      }),
    )
    // Layers are compared by name and in order, the empty ones included.
    const names = ({ layers }: LayoutDocument) => layers.map(({ name }) => name)
    expect(names(rebuild(...edits))).toEqual(names(build(...edits)))
  },
)

test('ground and boundaries that are drawn before any golf are there when the course is read', () => {
  const bare = base.sources.units
    .filter(({ slot }) => slot.startsWith('osmGolf.') || slot === 'groundBands')
    .map((unit): SourceEdit => ({ op: 'remove', unitId: unit.id }))
  const drawn = [
    add('groundBands', square(700, 700, 40), points => ({ surface: 'deep_rough', points })),
    add('osmGolf.courseBoundary', square(200, 200, 900)),
  ]
  const without = { ...base, doc: build(...bare), sources: applySourceEdits(base.sources, bare) }
  const part = rebuildLayoutDoc(without, applySourceEdits(without.sources, drawn))
  // Exactly one ground shape and one boundary are added, with nothing drawn twice.
  expect(part.features.length).toBe(without.doc.features.length + 2)
  expect(differences(part, build(...bare, ...drawn))).toEqual([])
})

test('the first green on an island is painted after the water', () => {
  // Ids number the layers that share a name, so this is the second layer of greens.
  const isOnIsland = ({ id }: LayoutLayer) => id === 'layer:OSM Greens#2'
  const [green] = base.doc.layers.find(isOnIsland)!.featureIds
  const [unitId] = base.doc.sources.get(green!)!.unitIds
  const edits: SourceEdit[] = [{ op: 'remove', unitId: unitId! }]
  const without = { ...base, doc: build(...edits), sources: applySourceEdits(base.sources, edits) }
  // The removed green must have been the only one in its layer, otherwise the layer would not have
  // to be put back.
  expect(without.doc.layers.some(isOnIsland)).toBe(false)
  const names = ({ layers }: LayoutDocument) => layers.map(({ name }) => name)
  expect(names(rebuildLayoutDoc(without, base.sources))).toEqual(names(base.doc))
})

test('what an edit does not reach stays the same record in the same place', () => {
  const green = unitsIn('osmGolf.greens')[0]!
  const rebuilt = rebuild(moveNode(green))
  // The set compares by identity, so a feature that was built again counts as new even when it
  // looks the same.
  const kept = new Set(base.doc.features)
  // The green, and the bunkers that face it.
  expect(rebuilt.features.filter(feature => !kept.has(feature)).length).toBeLessThan(10)
  expect(rebuilt.features.map(({ id }) => id)).toEqual(base.doc.features.map(({ id }) => id))
  expect(rebuilt.layers).toEqual(base.doc.layers)
  // A part numbers its names by itself. The same count of distinct names shows that they do not
  // clash with those of the kept shapes.
  expect(new Set(rebuilt.features.map(({ name }) => name)).size).toBe(
    new Set(base.doc.features.map(({ name }) => name)).size,
  )
})

test('sources that draw the same give the very same layout', () => {
  const { sources, doc } = base
  // Another ground alone does not cause a rebuild while the sources are the same object.
  expect(rebuildLayoutDoc(base, sources, 'desert')).toBe(doc)
  // A new container around the same units and lists reaches no shape either.
  expect(rebuildLayoutDoc(base, { ...sources })).toBe(doc)
})
