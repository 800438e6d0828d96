import { describe, expect, test } from 'vitest'
import type { Point, Ring } from '../../geometry/point'
import { elementOsmRef, isOsmRef, osmRingSourceFor } from '../map/osm-ref'
import { parseCurveTag, readShapingTag } from './curve-tag'
import {
  copyRingProvenance,
  isPredicted,
  markPredicted,
  markRingPiece,
  markTracedRing,
  osmRingSourceOf,
  projectRingCurve,
  readCurveTag,
  ringCurveOf,
  ringLookOf,
  ringOsmRef,
  ringPointListId,
  ringTitleOf,
  ringWaterOf,
  setOsmRingSource,
  setOsmRingSourceChecked,
  setRingCurve,
  setRingLook,
  setRingOsmRef,
  setRingPointListId,
  setRingTitle,
  setRingWater,
  tracedRecordOf,
} from './shape-provenance'

const closedSquare = (): Ring => [
  [0, 0],
  [1, 0],
  [1, 1],
  [0, 1],
  [0, 0],
]
const way7 = { elementRef: 'way/7', memberRef: 'way/7', memberRole: 'whole' } as const

describe('references to map elements', () => {
  test('are a kind and a 64-bit number without leading zeros', () => {
    const texts = [
      'way/9223372036854775807',
      'way/9223372036854775808',
      'way/0',
      'way/012',
      'Way/1',
    ]
    expect(texts.filter(isOsmRef)).toEqual(['way/9223372036854775807'])
  })

  test.each([
    [{ type: 'way', id: '0042' }, 'way/42'],
    [{ type: 'way', id: 0 }, undefined],
    [{ type: 'way', id: 1.5 }, undefined],
    [{ type: 'way', id: 3, osmRef: 'way/x' }, undefined],
    [{ type: 'way', id: 3, osmRef: 'relation/4' }, 'relation/4'],
  ])('%o is %s', (element, ref) => {
    expect(elementOsmRef(element)).toBe(ref)
  })

  test('a ring comes from a whole way or from an outer or inner member', () => {
    const relation = { type: 'relation', id: 5 }
    expect(osmRingSourceFor({ type: 'way', id: 7 })).toEqual(way7)
    expect(osmRingSourceFor(relation)).toBeUndefined()
    expect(osmRingSourceFor(relation, { type: 'way', ref: 8, role: '' })).toBeUndefined()
    expect(osmRingSourceFor(relation, { type: 'way', ref: 8, role: 'outer' })).toEqual({
      elementRef: 'relation/5',
      memberRef: 'way/8',
      memberRole: 'outer',
    })
  })
})

describe("a ring's map source", () => {
  test('must be one, and goes when the ring turns out to be of another element', () => {
    const ring = setOsmRingSource(closedSquare(), way7)
    expect(() => setOsmRingSource(ring, { ...way7, memberRef: 'way/8' })).toThrow(
      'Invalid OSM ring source',
    )
    expect(osmRingSourceOf(setRingOsmRef(ring, 'way/7'))).toEqual(way7)
    expect(osmRingSourceOf(setRingOsmRef(ring, 'way/9'))).toBeUndefined()
    expect(ringOsmRef(ring)).toBe('way/9')
  })

  test('is refused for rings that cannot be the closed way', () => {
    const open = setOsmRingSource(closedSquare().slice(0, 4), way7)
    expect(osmRingSourceOf(setOsmRingSourceChecked(open, way7, 'polygon'))).toBeUndefined()
    expect(osmRingSourceOf(setOsmRingSourceChecked(open, way7, 'line'))).toEqual(way7)
    expect(osmRingSourceOf(setOsmRingSourceChecked(closedSquare(), way7, 'polygon'))).toEqual(way7)
  })
})

describe('saved curves', () => {
  const entry = {
    at: [0, 0],
    n: 4,
    curveEnabled: true,
    bezierControls: [
      [
        [0.5, 1],
        [0.6, 1],
      ],
      [],
    ],
  }

  test('find their ring and follow it onto the canvas', () => {
    const tags = { 'teskgolf:curve': JSON.stringify([{ ...entry, at: [9, 9] }, entry]) }
    const ring = readCurveTag(closedSquare(), { tags })
    const project = (x: number, y: number): Point => [x * 100, y * 100]
    const onCanvas = projectRingCurve(
      ring.map(([x, y]) => project(x, y)),
      ring,
      project,
    )
    expect(ringCurveOf(onCanvas)).toEqual({
      curveEnabled: true,
      bezierControls: [
        [
          [50, 100],
          [60, 100],
        ],
        [],
      ],
    })
    expect(ringCurveOf(projectRingCurve([[0, 0]], ring, project))).toBeUndefined()
  })

  test('broken ones are dropped', () => {
    const broken = [
      null,
      { ...entry, n: 1 },
      { ...entry, at: [0, null] },
      { ...entry, bezierControls: [[[1]]] },
    ]
    expect(parseCurveTag(broken)).toBeUndefined()
    expect(parseCurveTag([...broken, entry])).toEqual([entry])
    expect(parseCurveTag('[{')).toBeUndefined()
  })

  test('shaping is a non-empty record', () => {
    const read = (text: string) => readShapingTag({ 'tesk:shaping': text })
    expect([read('{}'), read('[1]'), read('x'), read('{"a":1}')]).toEqual([
      undefined,
      undefined,
      undefined,
      { a: 1 },
    ])
  })
})

describe('a ring made from another', () => {
  test('takes over its origin, but its curve only with the same points', () => {
    const source = setRingTitle(setOsmRingSource(closedSquare(), way7), 'Home pond')
    setRingWater(source, { id: 'w', stretches: [{ at: [0, 0], banks: [{ edge: 'turf' }] }] })
    setRingCurve(source, { curveEnabled: true })
    setRingLook(source, { sand: 'white' })

    const simplified = copyRingProvenance(markPredicted(source.slice(0, 3)), source)
    expect(osmRingSourceOf(simplified)).toEqual(way7)
    expect(ringTitleOf(simplified)).toBe('Home pond')
    expect(isPredicted(simplified)).toBe(false)
    expect(ringCurveOf(simplified)).toBeUndefined()
    expect(ringLookOf(simplified)).toEqual({ sand: 'white' })
    expect(ringWaterOf(simplified)?.stretches).toEqual(ringWaterOf(source)?.stretches)
    expect(ringWaterOf(simplified)?.stretches).not.toBe(ringWaterOf(source)?.stretches)

    expect(ringCurveOf(copyRingProvenance(closedSquare(), source))).toEqual({ curveEnabled: true })
    expect(ringTitleOf(copyRingProvenance(simplified, closedSquare()))).toBeUndefined()
  })

  test('leads back to the first ring through every cut', () => {
    const first = setRingPointListId(closedSquare(), 'p1')
    const half = markRingPiece(first.slice(0, 3), first)
    const quarter = markRingPiece(first.slice(0, 2), half, [0, null])
    expect(ringPointListId(quarter)).toBe('p1')

    const record = tracedRecordOf(markTracedRing({}, quarter, 'rough-band'))
    expect(record).toEqual({
      source: first,
      traceRole: 'rough-band',
      piece: true,
      pieceNodes: [0, null],
    })
    expect(record?.source).toBe(first)
  })
})
