import fc from 'fast-check'
import { describe, expect, test } from 'vitest'
import type { SourceSlot } from '../../catalogs/surfaces/source-slots'
import type { Point, Ring } from '../../geometry/point'
import { applySourceEdits } from './apply-source-edits'
import { compactSourceEdits } from './compact-source-edits'
import { addsMissingPointLists, editsOfGoneShapes, pruneSourceEdits } from './fit-source-edits'
import type { NewPointList, PreparedSources, SourceEdit } from './prepared-sources'

const ring = (x: number): Ring => [
  [x, 0],
  [x, 1],
]
const pts = (id: string) => ({ $pts: id })
const alias = (id: string) => ({ $unit: id })
const points = (pointsId: string, x: number): SourceEdit => ({
  op: 'points',
  pointsId,
  points: ring(x),
})
const unit = (unitId: string, value: unknown): SourceEdit => ({ op: 'unit', unitId, value })
const remove = (unitId: string): SourceEdit => ({ op: 'remove', unitId })
const add = (
  unitId: string,
  value: unknown,
  rest: { slot?: SourceSlot; after?: string | null; brings?: string[] } = {},
): SourceEdit => ({
  op: 'add',
  unitId,
  slot: rest.slot ?? 'osmGolf.greens',
  value,
  pointLists: (rest.brings ?? []).map(id => ({ id, points: ring(0) })),
  after: rest.after,
})
const replaceSlot = (
  slot: SourceSlot,
  units: Record<string, unknown>,
  pointLists: NewPointList[] = [],
): SourceEdit => ({
  op: 'slots',
  editId: 'e',
  slots: [{ slot, units: Object.entries(units).map(([id, value]) => ({ id, value })) }],
  pointLists,
})

const sources: PreparedSources = {
  version: 1,
  context: { osmGolf: { tees: { $slot: 'osmGolf.tees' } } },
  units: [
    { id: 'tee', slot: 'osmGolf.tees', value: pts('tee-points') },
    { id: 'green', slot: 'osmGolf.greens', value: pts('green-points') },
    { id: 'green2', slot: 'osmGolf.greens', value: alias('tee') },
    { id: 'band', slot: 'groundBands', value: { points: pts('band-points') } },
  ],
  pointLists: [
    { id: 'tee-points', points: ring(1) },
    {
      id: 'green-points',
      points: ring(2),
      curve: { curveEnabled: true },
      boundary: { inner: true, origin: 'osm' },
    },
    { id: 'band-points', points: ring(3) },
  ],
}

const unitIds = ({ units }: PreparedSources) => units.map(({ id }) => id).join(' ')

describe('applying', () => {
  test.each([
    ['behind the last of its slot', add('new', 1), 'tee green green2 new band'],
    ['behind a named one', add('new', 1, { after: 'green' }), 'tee green new green2 band'],
    [
      'where its empty slot belongs',
      add('new', 1, { slot: 'osmGolf.pins' }),
      'tee green green2 new band',
    ],
    ['first of all', add('new', 1, { slot: 'osmCtx.bridges' }), 'new tee green green2 band'],
  ])('a new unit lands %s', (_where, edit, order) => {
    expect(unitIds(applySourceEdits(sources, [edit]))).toBe(order)
  })

  test('a removed unit takes its aliases and unused points along', () => {
    const after = applySourceEdits(sources, [remove('tee')])
    expect(unitIds(after)).toBe('green band')
    expect(after.pointLists.map(({ id }) => id)).toEqual(['green-points', 'band-points'])
  })

  test('new points drop the saved curve and mark a boundary as reshaped', () => {
    const before = structuredClone(sources)
    expect(applySourceEdits(sources, [points('green-points', 7)]).pointLists[1]).toEqual({
      id: 'green-points',
      points: ring(7),
      boundary: { inner: true, origin: 'osm', shaped: true },
    })
    expect(sources).toEqual(before)
  })

  test.each([
    ['source_unit_not_found (x)', unit('x', 1)],
    ['source_unit_not_found (x)', add('new', 1, { after: 'x' })],
    ['source_points_not_found (x)', points('x', 1)],
    ['source_id_taken (new)', add('new', 1, { brings: ['tee-points'] })],
    [
      'source_id_taken (e)',
      replaceSlot('groundBands', {}, [{ id: 'band-points', points: ring(0) }]),
    ],
    ['source_after_not_in_slot (tee)', add('new', 1, { after: 'tee' })],
  ])('%s', (message, edit) => {
    expect(() => applySourceEdits(sources, [edit])).toThrow(`Source edit: ${message}`)
  })
})

test('pruning drops exactly the removals that have nothing left to remove', () => {
  const edits = [
    remove('tee'),
    remove('green2'),
    replaceSlot('groundBands', { band2: 1 }),
    remove('band'),
    remove('band2'),
  ]
  const pruned = pruneSourceEdits(sources, edits)
  expect(pruned).toEqual([edits[0], edits[2], edits[4]])
  expect(pruneSourceEdits(sources, pruned)).toBe(pruned)
  expect(unitIds(applySourceEdits(sources, pruned))).toBe('green')
})

test('a name is asked about once its shape is gone, whatever kind of shape that was', () => {
  const nameOf = (shape: string) => ({ key: 'shape.name', value: 'Old Tom', shape })
  const stored = { id: 'name', slot: 'groundSettings', value: nameOf('gone') } as const
  const course = { ...sources, units: [...sources.units, stored] }
  const kept = ['tee-points', 'tee', 'collars:tee-points', 'drawn'].map(shape =>
    add(`name of ${shape}`, nameOf(shape)),
  )
  const drawn = add('new', pts('drawn'), { brings: ['drawn'] })
  const lost = [add('name of gone', nameOf('gone')), unit('name', nameOf('gone'))]
  expect(editsOfGoneShapes(course, [...kept, drawn, ...lost])).toEqual(lost)
})

test('additions whose points nothing brings are found', () => {
  const edits = [add('a', [pts('p'), pts('q')]), add('b', pts('q'), { brings: ['q'] })]
  expect(addsMissingPointLists(sources, edits)).toEqual([
    { unitId: 'a', slot: 'osmGolf.greens', missing: ['p'] },
  ])
})

describe('compacting', () => {
  test.each<[string, SourceEdit[], SourceEdit[]]>([
    [
      'an addition takes later changes in',
      [add('a', 1, { brings: ['p'] }), points('p', 0), unit('a', pts('p'))],
      [add('a', pts('p'), { brings: ['p'] })],
    ],
    [
      'an addition that is taken back is gone',
      [add('a', pts('p'), { brings: ['p'] }), remove('a')],
      [],
    ],
    [
      'the last value wins at the first place',
      [unit('tee', 1), unit('green', 2), unit('tee', 3)],
      [unit('tee', 3), unit('green', 2)],
    ],
    ['a change before a removal is gone', [unit('tee', 1), remove('tee')], [remove('tee')]],
    [
      'replaced slots take later changes in',
      [replaceSlot('groundBands', { b: 1, c: 2, d: alias('b') }), remove('b'), unit('c', 3)],
      [replaceSlot('groundBands', { c: 3 })],
    ],
  ])('%s', (_what, edits, expected) => {
    expect(compactSourceEdits(edits)).toEqual(expected)
  })

  test.each<[string, SourceEdit[]]>([
    ['place', [add('a', 1), add('b', 2, { after: 'a' }), remove('a')]],
    ['alias', [add('a', 1), unit('tee', alias('a')), remove('a')]],
    ['points', [add('a', pts('p'), { brings: ['p'] }), unit('tee', pts('p')), remove('a')]],
    ['later points', [add('a', 1, { brings: ['p'] }), remove('a'), unit('tee', pts('p'))]],
  ])('an addition stays while another edit needs its %s', (_what, edits) => {
    expect(compactSourceEdits(edits)).toEqual(edits)
  })

  // Random drafts on few ids, so that edits keep meeting each other.
  const newUnits = ['a', 'b', 'c', 'd']
  const newPoints = ['p', 'q', 'r']
  const unitId = fc.constantFrom('tee', 'green', 'green2', 'band', ...newUnits)
  const pointsId = fc.constantFrom('tee-points', 'green-points', ...newPoints)
  const value = fc.oneof(
    { weight: 3, arbitrary: fc.nat(9) },
    { weight: 4, arbitrary: pointsId.map(id => ({ points: pts(id) })) },
    { weight: 2, arbitrary: unitId.map(alias) },
  )
  const slot = fc.constantFrom<SourceSlot[]>('osmGolf.tees', 'osmGolf.greens', 'groundBands')
  const brings = fc.subarray(newPoints, { maxLength: 2 })
  const edit: fc.Arbitrary<SourceEdit> = fc.oneof(
    fc.tuple(pointsId, fc.nat(9)).map(([id, x]) => points(id, x)),
    fc.tuple(unitId, value).map(([id, to]) => unit(id, to)),
    fc
      .tuple(unitId, value, slot, fc.option(unitId), brings)
      .map(([id, to, into, after, lists]) => add(id, to, { slot: into, after, brings: lists })),
    unitId.map(remove),
    unitId.map(remove),
    fc
      .tuple(slot, fc.dictionary(fc.constantFrom(...newUnits), value, { maxKeys: 2 }), brings)
      .map(([into, units, lists]) =>
        replaceSlot(
          into,
          units,
          lists.map(id => ({ id, points: ring(0) })),
        ),
      ),
  )

  const applies = (edits: SourceEdit[]) => {
    try {
      return applySourceEdits(sources, edits)
    } catch {
      return undefined
    }
  }
  const effect = ({ units, pointLists }: PreparedSources) => ({
    units,
    pointLists: new Map(pointLists.map(list => [list.id, list])),
  })

  test('never changes what a draft does', () => {
    fc.assert(
      fc.property(fc.array(edit, { maxLength: 40 }), candidates => {
        const edits: SourceEdit[] = []
        for (const candidate of candidates) {
          if (applies([...edits, candidate])) edits.push(candidate)
        }
        const compacted = compactSourceEdits(edits)
        expect(compacted.length).toBeLessThanOrEqual(edits.length)
        expect(effect(applySourceEdits(sources, compacted))).toEqual(
          effect(applySourceEdits(sources, edits)),
        )
      }),
      { numRuns: 1000 },
    )
  })
})

test('what meets a water at a node stays there when its outline is moved or reshaped', () => {
  const lake: Ring = [
    [0, 0],
    [50, 0.2],
    [100, 0],
    [100, 60],
    [0, 60],
  ]
  const stretches = lake.map((at, node) => ({
    at,
    banks: [node < 2 ? ({ edge: 'reeds' } as const) : null],
  }))
  const document: PreparedSources = {
    version: 1,
    context: {},
    units: [{ id: 'lake', slot: 'osmCtx.waterRings', value: pts('shore') }],
    pointLists: [{ id: 'shore', points: lake, water: { stretches } }],
  }
  const reedsAfter = (outline: Ring) =>
    applySourceEdits(document, [
      { op: 'points', pointsId: 'shore', points: outline },
    ]).pointLists[0]!.water!.stretches!.flatMap(({ at, banks }) => (banks[0] ? [at] : []))
  const moved = lake.map(([x, y]): Point => [x + 300, y - 40])
  expect(reedsAfter(moved)).toEqual(moved.slice(0, 2))
  // Drawn with fewer nodes than it was mapped with.
  expect(reedsAfter(moved.toSpliced(1, 1))).toEqual(moved.slice(0, 1))
  expect(reedsAfter(lake.with(1, [55, -20]))).toEqual([
    [0, 0],
    [55, -20],
  ])
  const [beside, far]: Ring = [
    [70, 0],
    [80, 0],
  ]
  expect(reedsAfter(lake.toSpliced(2, 0, beside!, far!))).toEqual([...lake.slice(0, 2), beside])
})
