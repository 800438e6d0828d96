import fc from 'fast-check'
import { expect, test } from 'vitest'
import { jsonSafeCopy } from '../../catalogs/json-value'
import type { Ring } from '../../geometry/point'
import { applySourceEdits } from './apply-source-edits'
import { decodePreparedSources, newDecodeMemory } from './decode-sources'
import { encodePreparedSources } from './encode-sources'
import type { PreparedSources } from './prepared-sources'
import {
  markPredicted,
  ringBoundaryOf,
  ringCurveOf,
  ringLookOf,
  ringOsmRef,
  ringShapeOf,
  ringTitleOf,
  ringWaterKindOf,
  ringWaterOf,
  setOsmRingSource,
  setRingBoundary,
  setRingCurve,
  setRingLook,
  setRingShape,
  setRingTitle,
  setRingWater,
  setRingWaterKind,
} from './shape-provenance'
import { cyrb128, stableIds, stableIdText } from './stable-ids'

const square = (x = 0): Ring => [
  [x, 0],
  [x + 9, 0],
  [x + 9, 9],
  [x, 9],
]

const stored = (document: PreparedSources): PreparedSources => JSON.parse(JSON.stringify(document))

const roundTrip = (trace: object) =>
  decodePreparedSources(stored(jsonSafeCopy(encodePreparedSources(trace, stableIds('c'))))).prepared

test('shared rings and entries are written once and are shared again after reading', () => {
  const ring = square()
  const bridge = { points: square(20), kind: 'road_bridge' }
  const trace = {
    osmCtx: { bridges: [bridge], clipBounds: { minX: 0 } },
    osmGolf: { tees: [ring], teePads: [{ ring, ref: 1 }], pins: [[1, 2]], bunkers: [] },
    woodTrees: [bridge],
    osmForestRingsWithDensity: null,
    heightmap: new Float32Array(4),
  }
  const document = encodePreparedSources(trace)

  expect(document.pointLists).toHaveLength(2)
  expect(document.units.at(-1)).toEqual({
    id: 'woodTrees#0',
    slot: 'woodTrees',
    value: { $unit: 'osmCtx.bridges#0' },
  })
  expect(document.context).toEqual({
    osmCtx: { bridges: { $slot: 'osmCtx.bridges' }, clipBounds: { minX: 0 } },
    osmGolf: {
      tees: { $slot: 'osmGolf.tees' },
      teePads: { $slot: 'osmGolf.teePads' },
      pins: { $slot: 'osmGolf.pins' },
      bunkers: { $slot: 'osmGolf.bunkers' },
    },
    woodTrees: { $slot: 'woodTrees' },
    osmForestRingsWithDensity: null,
  })

  const { prepared, pointListIdOf, unitIdOf } = decodePreparedSources(stored(document))
  const { heightmap: _left, ...kept } = trace
  expect(prepared).toEqual(kept)
  const golf = prepared.osmGolf as { tees: Ring[]; teePads: { ring: Ring }[] }
  expect(golf.teePads[0]!.ring).toBe(golf.tees[0])
  expect(pointListIdOf.get(golf.tees[0]!)).toBe('pts#1')
  expect(unitIdOf.get((prepared.woodTrees as object[])[0]!)).toBe('osmCtx.bridges#0')
})

test('what is known about a ring survives storage', () => {
  const ring: Ring = [...square(), [0, 0]]
  const source = { elementRef: 'relation/1', memberRef: 'way/2', memberRole: 'outer' } as const
  const water = { hazardType: 'red', stretches: [{ at: [0, 0], banks: [null] }] } as const
  setOsmRingSource(ring, source)
  setRingShape(ring, { shapeId: 's', ring: 2, origin: 'player' })
  setRingWater(ring, structuredClone(water) as never)
  setRingWaterKind(ring, 'pond')
  setRingTitle(ring, 'The Pond')
  setRingLook(ring, { paintRank: 3 })
  setRingBoundary(ring, { inner: false, origin: 'osm' })
  setRingCurve(ring, { curveEnabled: true, bezierControls: [[[1, 1]]] })
  markPredicted(ring)

  const [read] = (roundTrip({ osmGolf: { greens: [ring] } }).osmGolf as { greens: Ring[] }).greens
  for (const factOf of [
    ringOsmRef,
    ringShapeOf,
    ringWaterOf,
    ringWaterKindOf,
    ringTitleOf,
    ringLookOf,
    ringBoundaryOf,
    ringCurveOf,
  ]) {
    expect(factOf(read!)).toBeDefined()
    expect(factOf(read!)).toEqual(factOf(ring))
  }
})

const list = [{ a: 1 }]
const nested = { list: [1] }

test.each([
  ['non_finite_number', { osmGolf: { greens: [{ x: [Number.NaN] }] } }, 'osmGolf.greens[0].x[0]'],
  ['non_finite_number', { ring: [[0, Number.POSITIVE_INFINITY]] }, 'context.ring'],
  ['shared_list', { a: list, b: list }, 'context.b'],
  ['shared_object', { a: [nested], b: [nested] }, 'context.b[0]'],
  ['reserved_key', { tags: { $pts: 'x' } }, 'context.tags.$pts'],
  ['unsupported_value', { at: [new Date(0)] }, 'context.at[0]: object'],
  ['slot_not_a_list', { waterEdges: 3 }, 'waterEdges'],
  ['undefined_entry', { waterEdges: [undefined] }, 'waterEdges[0]'],
])('the encoder refuses %s', (code, trace, detail) => {
  expect(() => encodePreparedSources(trace)).toThrow(`Prepared sources: ${code} (${detail})`)
})

const documentWith = (changes: object) =>
  ({ version: 1, context: {}, units: [], pointLists: [], ...changes }) as PreparedSources
const points = { id: 'p', points: [[0, 0]] }
const unit = { id: 'u', slot: 'waterEdges', value: 1 }

test.each([
  ['unknown_version', { version: 2 }, '2'],
  ['duplicate_point_list', { pointLists: [points, points] }, 'p'],
  ['invalid_point_list', { pointLists: [{ id: 'p', points: [] }] }, 'p'],
  [
    'osm_ref_disagrees_with_source',
    {
      pointLists: [
        {
          ...points,
          osmRef: 'way/1',
          osmSource: { elementRef: 'way/2', memberRef: 'way/2', memberRole: 'whole' },
        },
      ],
    },
    'p',
  ],
  ['missing_point_list', { context: { a: [{ $pts: 'q' }] } }, 'context.a[0]: q'],
  ['reserved_key', { units: [{ ...unit, value: [{ $unit: 'x' }] }] }, 'waterEdges#u[0] {$unit}'],
  ['duplicate_unit', { units: [unit, unit] }, 'u'],
  ['unknown_slot', { units: [{ ...unit, slot: 'constructor' }] }, 'constructor'],
  ['alias_before_its_unit', { units: [{ ...unit, value: { $unit: 'x' } }] }, 'u -> x'],
  [
    'slot_placed_twice',
    { context: { a: { $slot: 'waterEdges' }, b: { $slot: 'waterEdges' } } },
    'waterEdges',
  ],
  ['unit_without_slot', { context: { waterEdges: 3 }, units: [unit] }, 'waterEdges'],
  ['unreferenced_point_list', { pointLists: [points] }, 'p'],
])('the decoder refuses %s', (code, changes, detail) => {
  expect(() => decodePreparedSources(documentWith(changes))).toThrow(
    `Prepared sources: ${code} (${detail})`,
  )
})

test('units find their place when the context has none for them', () => {
  const islands = { ...unit, slot: 'osmGolf.islands.greens' }
  const { prepared } = decodePreparedSources(documentWith({ units: [islands] }))
  expect(prepared).toEqual({ osmGolf: { islands: { greens: [1] } } })
  const density = { ...unit, slot: 'osmForestRingsWithDensity' }
  const context = { osmForestRingsWithDensity: null }
  expect(decodePreparedSources(documentWith({ context, units: [density] })).prepared).toEqual({
    osmForestRingsWithDensity: [1],
  })
})

const text = fc.oneof(fc.string(), fc.constantFrom('__proto__', 'constructor', 'a'))
const json = fc.letrec(tie => ({
  value: fc.oneof(
    { maxDepth: 4 },
    fc.constant(null),
    fc.boolean(),
    text,
    fc.double({ noNaN: true, noDefaultInfinity: true }).map(number => number + 0),
    fc.array(fc.tuple(fc.integer(), fc.integer()), { minLength: 1, maxLength: 4 }),
    fc.array(tie('value'), { maxLength: 4 }),
    fc.dictionary(
      text.filter(key => !key.startsWith('$')),
      tie('value'),
      { maxKeys: 4, noNullPrototype: true },
    ),
  ),
})).value

test('any data comes back from storage as it was', () => {
  fc.assert(
    fc.property(fc.array(json), fc.array(json), json, (tees, edges, rest) => {
      const trace = { osmGolf: { tees, note: rest }, waterEdges: edges, rocks: [rest] }
      const fresh = structuredClone(trace.rocks)
      expect(roundTrip({ ...trace, rocks: fresh })).toEqual(trace)
    }),
  )
})

test('a copy is what JSON text would give', () => {
  const odd = {
    a: [undefined, -0, Number.NaN, () => 1],
    b: undefined,
    c: new Date(0),
    d: new Map([[1, 2]]),
    e: { toJSON: () => undefined },
    f: new Uint8Array(2),
  }
  expect(jsonSafeCopy(odd)).toStrictEqual(JSON.parse(JSON.stringify(odd)))
  expect(() => jsonSafeCopy({ a: 1n })).toThrow(TypeError)
})

test('ids are the published hash of what an entry is', () => {
  expect(cyrb128('abc')).toEqual([0x4664cddf, 0x317f7918, 0xec487c9f, 0x600d8b09])
  expect(stableIdText('abc', 'pts|r|way/1', 0)).toBe('e3483b68-06cf-8c80-8b28-085df46691be')
})

test('a changed ring leaves the ids of everything else alone', () => {
  const trace = (x: number) => {
    const green = setRingShape(square(), { shapeId: 's', ring: 0 })
    const osmGolf = { greens: [green], bunkers: [square(x), square(50), square(50)] }
    return { osmGolf, waterEdges: [{ side: 'left' }, { side: 'right' }] }
  }
  const idsOf = (x: number) => {
    const document = encodePreparedSources(trace(x), stableIds('c'))
    const { units, pointLists } = document
    return [...units, ...pointLists].map(({ id }) => id)
  }
  const before = idsOf(1)
  const after = idsOf(2)
  expect(new Set(before).size).toBe(10)
  expect(before.flatMap((id, index) => (id === after[index] ? [] : [index]))).toEqual([1, 7])
})

test('a damaged ground setting is left out, and the others hold', () => {
  const kept = { key: 'rough.on', value: true }
  const document = encodePreparedSources({ groundSettings: [null, kept, 'odd', { value: 1 }] })
  expect(decodePreparedSources(document).prepared).toEqual({ groundSettings: [kept] })
})

test('after a move of points the next document decodes as if it were the first', () => {
  const tee = square()
  const document = encodePreparedSources({
    osmCtx: { bridges: [{ points: square(20), kind: 'road_bridge' }] },
    osmGolf: { tees: [tee, square(40)], teePads: [{ ring: tee, ref: 1 }], greens: [tee] },
  })
  const memory = newDecodeMemory()
  decodePreparedSources(document, memory)
  const pointsId = document.pointLists.find(({ points }) => points[0]![0] === 0)!.id
  for (const x of [3, 5]) {
    const edited = applySourceEdits(document, [{ op: 'points', pointsId, points: square(x) }])
    expect(edited.units, 'what lets the decoder take the short way').toBe(document.units)
    const next = decodePreparedSources(edited, memory)
    const fresh = decodePreparedSources(edited)
    expect(next.prepared).toEqual(fresh.prepared)
    const { tees, teePads } = next.prepared.osmGolf as { tees: Ring[]; teePads: { ring: Ring }[] }
    expect(teePads[0]!.ring).toBe(tees[0])
    expect([next.pointListIdOf.get(tees[0]!), next.unitIdOf.get(tees[0]!)]).toEqual([
      pointsId,
      'osmGolf.tees#0',
    ])
  }
  const broken = { ...document, pointLists: [...document.pointLists] }
  broken.pointLists[0] = { ...broken.pointLists[0]!, points: ['odd'] as never }
  expect(() => decodePreparedSources(broken, memory)).toThrow('invalid_point_list')
  expect(decodePreparedSources(document, memory)).toEqual(decodePreparedSources(document))
})
