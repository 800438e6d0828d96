import { expect, test } from 'vitest'
import type { Frame } from '../../geometry/frame'
import type { Point, Ring } from '../../geometry/point'
import type { PreparedSources, SourceEdit } from '../../sources/document/prepared-sources'
import { datumConverter } from '../../sources/trace/canvas-datum'
import type { SurveyOffset } from '../changes/draft-change'
import { pushMapBatch } from '../changes/map-history'
import { emptyDraft, withMap, withSurveyOffset } from '../content/draft-content'
import { withRows } from '../submit/changeset'
import { sourcesOfEdits, toRowEdits } from './row-edits'

const frame: Frame = {
  center: [9, 49],
  canvasSize: 1000,
  outerCanvasSize: 2000,
  osmShiftMeters: { x: 3, y: -2 },
}
const uuid = '0000000A-0000-4000-8000-000000000001'
const ring: Ring = [
  [1, 1],
  [9, 1],
  [5, 9],
]

const sources: PreparedSources = {
  version: 1,
  context: { title: 'Dunes' },
  units: [
    { id: 'u-house', slot: 'osmCtx.houseRings', value: { points: { $pts: 'p-house' } } },
    { id: 'u-barn', slot: 'osmCtx.houseRings', value: { points: { $pts: 'p-barn' } } },
    { id: 'u-green', slot: 'osmGolf.greens', value: { $pts: 'p-green' } },
    { id: 'u-meadow', slot: 'osmCtx.landcoverRings', value: { points: { $pts: 'p-meadow' } } },
    { id: 'u-tower', slot: 'osmCtx.landmarks', value: { point: [5, 5], id: uuid, tags: {} } },
  ],
  pointLists: [
    { id: 'p-house', points: ring, osmRef: 'way/7' },
    { id: 'p-barn', points: ring, water: { id: uuid } },
    { id: 'p-green', points: ring, shape: { shapeId: 'green-1', ring: 0 } },
    { id: 'p-meadow', points: ring },
  ],
}

const toLonLat = (datum: 'source' | 'ground', points: Ring) =>
  points.map(datumConverter(frame, datum).toLonLat)
const move = (pointsId: string): SourceEdit => ({ op: 'points', pointsId, points: ring })

test('an outline is sent in degrees with the row it is stored in', () => {
  const edits = ['p-house', 'p-barn', 'p-green', 'p-meadow', 'p-new'].map(move)
  const mapRing = toLonLat('source', ring)
  expect(toRowEdits(edits, sources, frame)).toEqual([
    { ...edits[0], points: mapRing, lonLat: true, row: { table: 'buildings', ref: 'way/7' } },
    {
      ...edits[1],
      points: mapRing,
      lonLat: true,
      row: { table: 'buildings', id: uuid.toLowerCase() },
    },
    // Traced on the ground, where the map's offset does not apply.
    {
      ...edits[2],
      points: toLonLat('ground', ring),
      lonLat: true,
      row: { table: 'golf_shapes', id: 'green-1' },
    },
    // Neither has a row: the meadow lacks a reference, and the last was drawn in the studio.
    edits[3],
    edits[4],
  ])
})

test('curves, single places and new shapes are restated too, once', () => {
  const handle: Point = [2, 3]
  const curve = { curveEnabled: true, bezierControls: [[handle, handle], []] }
  const edits: SourceEdit[] = [
    { op: 'points', pointsId: 'p-green', points: ring, curve },
    { op: 'unit', unitId: 'u-tower', value: { point: handle, tags: {} } },
    {
      op: 'add',
      unitId: 'new',
      slot: 'osmGolf.bunkers',
      value: { $pts: 'p' },
      pointLists: [{ id: 'p', points: ring }],
    },
    { op: 'remove', unitId: 'u-house' },
  ]
  const [ground] = toLonLat('ground', [handle])
  const [source] = toLonLat('source', [handle])
  const restated = toRowEdits(edits, sources, frame)
  expect(restated).toMatchObject([
    { curve: { bezierControls: [[ground, ground], []] } },
    { value: { point: source }, row: { table: 'landmarks', id: uuid.toLowerCase() } },
    { lonLat: true, pointLists: [{ id: 'p', points: toLonLat('ground', ring) }] },
    { op: 'remove' },
  ])
  expect(restated[2]).not.toHaveProperty('row')
  expect(toRowEdits(restated, sources, frame)).toEqual(restated)
})

test('with an edit go the whole slots it touches, and the outlines in them', () => {
  const { frame: sentFrame, sources: cut } = sourcesOfEdits({ frame, sources }, [
    move('P-HOUSE'),
    { op: 'remove', unitId: 'u-green' },
  ])
  expect(sentFrame).toBe(frame)
  expect(cut.context).toBe(sources.context)
  expect(cut.units.map(({ id }) => id)).toEqual(['u-house', 'u-barn', 'u-green'])
  expect(cut.pointLists.map(({ id }) => id)).toEqual(['p-house', 'p-barn', 'p-green'])
})

test('what is edited on a map that the draft lines up anew is sent to where it is shown', () => {
  const offset = { x: 10, y: 5 }
  const survey: SurveyOffset = { op: 'surveyOffset', offset, from: frame.osmShiftMeters }
  const { toLonLat } = datumConverter({ ...frame, osmShiftMeters: offset }, 'source')
  const { changes, live } = withRows([survey, move('p-house')], { frame, sources })
  expect(changes[1]).toMatchObject({ points: ring.map(toLonLat) })
  expect(live?.frame).toBe(frame)

  // Edits made before that go along, as does the rest of the map.
  const bank = { op: 'waterStretch', waterId: uuid, edge: 'reeds', from: null } as const
  const edits = [move('p-house'), move('p-green'), { ...bank, at: [1, 2] as Point }]
  const content = withMap(emptyDraft, pushMapBatch(emptyDraft.map, edits))
  const aligned = withSurveyOffset(content, survey, sources)
  expect(aligned.map.batches).toEqual([
    [
      { ...edits[0], points: ring.map(([x, y]) => [x + 7, y - 7]) },
      edits[1],
      { ...bank, at: [8, -5] },
    ],
  ])
  expect(withSurveyOffset(aligned, null, sources).map).toEqual(content.map)
})
