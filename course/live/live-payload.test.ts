/*
 * Follows a small draft through `buildLivePayload` and checks what the game would be given: holes
 * with their moved elements, settings by shape name, and ground. The naming of shapes is tested by
 * itself first, because the settings are filed under those names. The last test fixes the exact
 * text of the records for water edges and picture offsets.
 */
import { expect, test } from 'vitest'
import type { DraftChange } from '../draft/changes/draft-change'
import type { HoleLayout, LayoutFeature } from '../layout/layout-document'
import { canvasUnprojectorOf } from '../sources/trace/canvas-datum'
import { groundCellOf } from './ground-grid'
import { withLiveNames } from './live-layout'
import { buildLivePayload, type LiveDraft, noStudioParts } from './live-payload'
import { overlayOffsetsJson, waterEdgesJson } from './studio-records'

const named = (id: string, name: string, fields: Partial<LayoutFeature> = {}): LayoutFeature => ({
  id,
  name,
  surface: 'green',
  color: 'fff',
  points: [
    [0, 0],
    [9, 0],
    [9, 9],
  ],
  visible: true,
  layerId: 'golf',
  curveEnabled: false,
  ...fields,
})

test('the game knows shapes by their stored names, and new ones by free names', () => {
  const stored = [named('1', 'Green 1'), named('2', 'Green 2'), named('3', 'Green 3')]
  // Each shape stands for one case: a stored shape under another name, a new one whose name is
  // taken, one that is not played, and a new one whose name is free.
  const drafted = [
    named('2', 'Green 1'),
    named('new', 'Green 1'),
    named('old', 'Practice', { notPlayed: 'inside' }),
    named('newer', 'Green 3'),
    named('last', 'Practice'),
  ]
  // Shape 2 gets its stored name back. The counter runs on across names, so `Green 3` takes
  // `_live2` after `Green 1` took `_live1`. The shape that is not played is dropped before names
  // are given out, which leaves `Practice` free for the last.
  expect(withLiveNames(drafted, stored).map(({ id, name }) => [id, name])).toEqual([
    ['2', 'Green 2'],
    ['new', 'Green 1_live1'],
    ['newer', 'Green 3_live2'],
    ['last', 'Practice'],
  ])
})

const projection = { center: [8.9, 49.1] as [number, number], canvasSizeMeters: 1000 }
/**
 * Turns canvas metres into degrees with the same projection as the payload, so that the expected
 * positions can be read in metres.
 */
const lonLat = (x: number, y: number) => {
  const [lon, lat] = canvasUnprojectorOf(projection)(x, y)
  return { lon, lat }
}

test('layout, shape settings and ground of a draft', () => {
  const hole: HoleLayout = {
    holeNumber: 2,
    par: 4,
    handicapIndex: 1,
    teeBoxes: [{ id: 'a', type: 'teeBox', x: 1, y: 2, label: 'White' }],
    aimPoint: null,
    pins: [{ id: 'p', type: 'pin', x: 5, y: 5, pinDay: 'sunday' }],
  }
  const green = named('g', 'Green 1')
  // The id is in capitals here and in small letters in the setting; `shapeRowKey` lowers both, so
  // they meet.
  const row = { table: 'golf_shapes', id: 'AB' }
  const setting = (value: string): DraftChange => ({
    op: 'shapeSetting',
    row: { table: 'golf_shapes', id: 'ab' },
    attribute: 'data-smooth',
    value,
  })
  const { lon, lat } = lonLat(500, 500)
  const cell = { ...groundCellOf(lon, lat), terrainId: 't' }
  // One value for each of 16 by 16 samples, all alike.
  const hill = { ...cell, deltasCm: Array(256).fill(7) }
  // The holes are given as 3, then 2, to show that the layout sorts them by number.
  const draft: LiveDraft = {
    layout: { features: [green], layers: [], layouts: [{ ...hole, holeNumber: 3 }, hole] },
    namesInGame: [green],
    layoutChanges: [
      { op: 'layoutRemove', key: 'pin-2-sunday' },
      { op: 'layoutMove', key: 'tee-2-White', kind: 'teeBox', holeNumber: 2, to: lonLat(30, 40) },
      { op: 'layoutAdd', kind: 'dropZone', holeNumber: 2, at: lonLat(50, 60) },
    ],
    gameChanges: [
      setting('1'),
      setting('2'),
      { op: 'groundBlock', ...cell, deltasCm: [], from: [] },
    ],
    // Only the green has a row, so only it can receive settings.
    rowOf: id => (id === 'g' ? row : null),
    storedGround: [hill],
    parts: { ...noStudioParts, rocks: 'rocks' },
  }
  const { layoutJson, studio } = buildLivePayload('C1', draft, { projection })
  const { course } = JSON.parse(layoutJson)
  expect(course.id).toBe('C1')
  // The added drop zone is third among the layout changes, at index 2, which gives the id
  // `draft-added-2`. The tee has moved from (1, 2) to (30, 40), and the pin is gone.
  expect(course.holeLayouts).toMatchObject([
    {
      holeNumber: 2,
      teeBoxes: [{ x: expect.closeTo(30, 3), y: expect.closeTo(40, 3) }],
      pins: [],
      dropZones: [{ id: 'draft-added-2', type: 'dropZone', x: expect.closeTo(50, 3) }],
    },
    { holeNumber: 3, teeBoxes: [{ x: 1, y: 2 }] },
  ])
  // A hole without drop zones lacks the key altogether, rather than having an empty list.
  expect(course.holeLayouts[1]).not.toHaveProperty('dropZones')
  // The later of the two settings counts, hence 2. The change without deltas clears the only
  // stored block, which leaves an empty list of blocks and not null.
  expect(studio).toMatchObject({
    rocks: 'rocks',
    trees: null,
    shapes: '{"version":1,"shapes":{"Green_1":{"data-smooth":"2"}}}',
    ground: '{"version":1,"blockMeters":4,"samples":16,"blocks":[]}',
  })

  // Without the clearing change the hill stays, and its height of 7 must survive the conversion to
  // the canvas grid.
  const untouched = { ...draft, gameChanges: [] }
  const ground = (given: LiveDraft) => buildLivePayload('C1', given, { projection }).studio.ground
  const { blocks } = JSON.parse(ground(untouched)!)
  expect(Math.max(...blocks.flatMap((block: { deltasCm: number[] }) => block.deltasCm))).toBe(7)
  // Unknown ground gives null, which is kept apart from ground known to have no blocks.
  expect(ground({ ...untouched, storedGround: null })).toBe(null)
})

test('records of water and pictures', () => {
  const shore = { rim: 'grass', bank: 'mown', onCourse: true } as const
  const runs = [
    { ...shore, points: [[1.234, 5.678]] as [number, number][], rock: [1] },
    { ...shore, points: [], rock: [], reed: [], wall: 'masonry' as const },
  ]
  // Coordinates are rounded to two decimals, so 1.234 becomes 1.23. The `rock` of the first run is
  // left out, while the empty lists of the second are written.
  expect(waterEdgesJson(runs, 500)).toBe(
    '{"version":2,"canvasSizeMeters":500,"runs":[' +
      '{"rim":"grass","bank":"mown","onCourse":true,"points":[[1.23,5.68]]},' +
      '{"rim":"grass","bank":"mown","onCourse":true,"points":[],"rock":[],"reed":[],"wall":"masonry"}]}',
  )
  const overlays = new Map([
    ['bingOuter', { buildId: 'b', offset: { x: 1, y: 2 } }],
    ['googleInner', { buildId: 'g', offset: null }],
  ])
  // An offset of null is written as cleared, so the entry stays along with its build.
  expect(overlayOffsetsJson(overlays)).toBe(
    '{"version":1,"offsets":{"bingOuter":{"x":1,"y":2,"buildId":"b"},"googleInner":{"cleared":true,"buildId":"g"}}}',
  )
  expect(overlayOffsetsJson(new Map())).toBe(null)
})
