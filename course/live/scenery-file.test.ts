/*
 * Checks the scenery file byte by byte, and the steps that decide which buildings go into it.
 * `changedHouseRows` compares the current houses with the stored ones. Its rows then go to
 * `adoptPlacementMeshes`, which hands the models of changed houses to the layout, and to
 * `buildSceneryFile`, which leaves those houses out. The larger test follows one set of houses
 * along this whole path.
 */
import { expect, test } from 'vitest'
import type { LayoutFeature } from '../layout/layout-document'
import type { StoredScenery } from '../sources/map/scenery'
import { adoptPlacementMeshes, buildSceneryFile, changedHouseRows } from './changed-houses'
import { writeSceneryFile } from './scenery-file'

test('a small file, byte by byte, in its own order', () => {
  // The pieces are given in the wrong order on purpose: `a` has to come before `b` in the file.
  const bytes = writeSceneryFile(
    {
      pieces: [
        { kind: 'b', point: [1, 2], yawDeg: 90, ref: 'r' },
        { kind: 'a', point: [-0.01, 0], yawDeg: 0, ref: 'r' },
      ],
      shapes: [
        { kind: 'lot', points: [[1, 1]], ref: '', edges: 'hedge', pad: [[0, 0.05]] },
        { kind: 'path', points: [[1, 1], [1.02, 0.99]], ref: '', widthM: 2, plaza: true }, // biome-ignore format: one line reads better
      ],
      placements: [
        { ref: '', buildingRow: 'x', mesh: 'a', mirrored: true, pivot: [3, 4], front: [0, -1] },
      ],
    },
    500,
  )
  // Typed arrays use the byte order of the machine, so the comparison needs a little-endian one.
  const i32 = (...values: number[]) => [...new Uint8Array(Int32Array.from(values).buffer)]
  const f32 = (...values: number[]) => [...new Uint8Array(Float32Array.from(values).buffer)]
  // In order of first use after sorting. Neither `lot` nor the `r` of the pieces is here, as the
  // file holds neither of them.
  const texts = ['', 'a', 'b', 'path', 'hedge']
  // The second point of the path is stored as its difference from the first: 102 - 100 = 2 and 99
  // - 100 = -1. The corner of the pad is stored as it is, 0 and 5.
  expect([...bytes]).toEqual([
    ...Buffer.from('TGSC'),
    ...i32(2),
    ...new Uint8Array(Float64Array.of(500).buffer),
    ...i32(texts.length),
    ...texts.flatMap(text => [...i32(text.length), ...Buffer.from(text)]),
    ...[...i32(2, 1, -1, 0), ...f32(0), ...i32(2, 100, 200), ...f32(90)],
    ...[...i32(1, 3, 0), ...f32(2), 1, ...i32(2, 100, 100, 2, -1)],
    ...i32(1, 4, 1, 100, 100, 0, 5),
    ...[...i32(1, 1, 0, 300, 400), ...f32(0, -1), 1],
  ])
  // 16 bytes of start, 8 for a table with only the empty text, and four counts of 4 bytes.
  expect(writeSceneryFile({ pieces: [], shapes: [], placements: [] }, 1)).toHaveLength(40)
})

/**
 * The row is also the id, so two calls with the same row give two parts of one building.
 */
const house = (row: string, x: number, fields: Partial<LayoutFeature> = {}): LayoutFeature => ({
  id: row,
  name: row,
  surface: 'houses',
  color: 'fff',
  points: [
    [x, 0],
    [x + 5, 0],
    [x + 5, 5],
  ],
  visible: true,
  layerId: 'houses',
  curveEnabled: false,
  buildingRow: { id: row },
  ...fields,
})

test('a building of several parts is changed when one of them is', () => {
  const stored = { features: [house('mill', 0), house('mill', 10)] }
  // Moves the second part only. At 10 it lies where it was stored. At 11 the row counts as
  // changed, and once, since both parts share it.
  const changedBy = (x: number) =>
    changedHouseRows({
      current: { features: [house('mill', 0), house('mill', x)] },
      stored,
      base: null,
    })
  expect([changedBy(10).size, changedBy(11).size]).toEqual([0, 1])
})

test('a house that was moved leaves the scenery, and the layout draws it with its model', () => {
  const stored = { features: [house('kept', 0), house('moved', 10), house('gone', 20)] }
  const current = { features: [house('kept', 0), house('moved', 11), house('new', 40)] }
  const changed = changedHouseRows({ current, stored, base: null })
  // `gone` counts as changed because it is no longer in the layout. `new` does not, as no stored
  // house has its row.
  expect([...changed]).toEqual(['moved', 'gone'])

  const placement = (buildingRow: string, mesh: string) => ({
    ref: '',
    buildingRow,
    mesh,
    mirrored: false,
    pivot: [8.9, 49.1] as [number, number],
    facingDeg: 0,
  })
  const scenery: StoredScenery = {
    pieces: [
      { kind: 'gate', lon: 8.9, lat: 49.1, bearingDeg: 0, ref: 'house:moved' },
      { kind: 'bench', lon: 8.9, lat: 49.1, bearingDeg: 0, ref: 'house:kept' },
    ],
    shapes: [],
    placements: [placement('kept', 'SM_Kept'), placement('moved', 'SM_Moved'), placement('x', 'y')],
  }
  const features = adoptPlacementMeshes(current.features, changed, scenery)
  // `kept` gets no mesh because it did not change, and `new` because it is not among the changed
  // rows.
  expect(features.map(({ houseMesh }) => houseMesh)).toEqual([undefined, 'SM_Moved', undefined])
  const built = { ...scenery, placements: [placement('moved', '@built')] }
  expect(adoptPlacementMeshes(current.features, changed, built)[1]?.houseMesh).toBeUndefined()

  const frame = {
    center: [8.9, 49.1] as [number, number],
    canvasSize: 100,
    outerCanvasSize: 100,
    osmShiftMeters: null,
  }
  // This decoding gives one character for each byte, so texts can be searched for among the binary
  // numbers.
  const file = new TextDecoder('latin1').decode(
    buildSceneryFile(scenery, changed, frame, features)!,
  )
  expect(file).toMatch(/bench[\s\S]*SM_Kept/)
  // The gate goes too, as its `ref` ties it to the house that moved.
  expect(file).not.toMatch(/gate|SM_Moved/)
  expect(buildSceneryFile(null, changed, frame, features)).toBe(null)
})
