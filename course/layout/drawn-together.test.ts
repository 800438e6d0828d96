import { expect, test } from 'vitest'
import type { Point, Ring } from '../geometry/point'
import { applySourceEdits } from '../sources/document/apply-source-edits'
import { encodePreparedSources } from '../sources/document/encode-sources'
import type { SourceEdit } from '../sources/document/prepared-sources'
import { pointListRefsOf } from '../sources/document/source-refs'
import { emptyGolf } from '../sources/golf/golf-stage'
import { groundHeightmap } from '../sources/terrain/ground-heightmap'
import { buildLayout } from './layout-builds'
import type { LayoutDocument } from './layout-document'
import { type LayoutBase, rebuildLayoutDoc } from './rebuild-layout-doc'

const box = (x: number, y: number, w: number, h: number): Ring => [
  [x, y],
  [x + w, y],
  [x + w, y + h],
  [x, y + h],
]
const line =
  (...xs: number[]) =>
  (y: number) =>
    xs.map((x): Point => [x, y])

/** 2 m high up to x = 60, level from x = 70 on, with a ramp down between y = 20 and y = 30. */
function heightAt(x: number, y: number): number {
  const isRamp = y > 18 && y < 32
  const [from, length] = isRamp ? [50, 30] : [62, 4]
  return 2 * (1 - Math.min(1, Math.max(0, (x - from) / length)))
}

const side = 401
const raw = new Uint8Array(
  Uint16Array.from({ length: side * side }, (_, at) =>
    Math.round((heightAt(at % side, Math.floor(at / side)) / 2) * 65535),
  ).buffer,
)
const input = {
  center: [8.9, 49.1] as Point,
  canvasSize: 400,
  outerCanvasSize: 400,
  osmShiftMeters: null,
  minMaxInner: { sizeMeters: 400, minMeters: 0, maxMeters: 2 },
}

const cartPath = (y: number, surface?: string) => ({
  surface: 'concrete',
  isBridge: false,
  points: line(200, 300)(y),
  tags: { golf: 'cartpath', ...(surface && { surface }) },
})
const house = (points: Ring) => ({ points, type: 'house', source: 'map' })
const tower = (x: number) => ({ type: 'power_tower', source: 'map', point: [x, 380] as Point })

const sources = encodePreparedSources({
  osmGolf: {
    ...emptyGolf(),
    tees: [box(200, 200, 8, 8)],
    courseBoundary: [box(150, 150, 200, 180)],
  },
  osmCtx: {
    houseRings: [house(box(220, 220, 20, 20)), house(box(250, 220, 18, 18))],
    roadLines: [cartPath(260, 'asphalt'), cartPath(270, 'asphalt'), cartPath(280)],
    landmarks: [tower(20), tower(120), tower(220)],
    infrastructureLines: [
      { surface: 'power_line', points: line(0, 300)(380) },
      { surface: 'fence', points: line(140, 360)(148) },
    ],
    landcoverRings: [
      {
        surface: 'concrete',
        source: 'parking',
        points: box(0, 0, 130, 60),
        tags: { amenity: 'parking' },
      },
    ],
  },
  parkingTiers: [{ points: box(0, 0, 55, 60) }, { points: box(75, 0, 55, 60) }],
})
const ground = { raw }
const course = { sources, input, layouts: null, ground, yardFences: [] }

function build(...edits: SourceEdit[]): LayoutDocument {
  const { layout, error } = buildLayout(course, edits)
  if (!layout) throw new Error(error)
  return layout
}

const doc = build()
const base: LayoutBase = {
  ...course,
  layouts: doc.layouts,
  ground: 'parkland',
  doc,
  heightmap: groundHeightmap(ground, input),
}

const shapesOf = ({ features, sources: from }: LayoutDocument) =>
  features
    .map(feature => ({ ...feature, name: '', source: from.get(feature.id) }))
    .sort((a, b) => (a.id < b.id ? -1 : 1))

const move = (unitId: string, by: number): SourceEdit => {
  const [pointsId] = pointListRefsOf(sources.units.find(({ id }) => id === unitId)!.value)
  const { points } = sources.pointLists.find(({ id }) => id === pointsId)!
  return { op: 'points', pointsId: pointsId!, points: points.map(([x, y]) => [x + by, y]) }
}

test('the course has what is found out from several shapes', () => {
  const surfaces = doc.features.map(({ surface }) => surface)
  expect(surfaces.filter(surface => surface === 'parking_ramp')).toHaveLength(1)
  expect(surfaces.filter(surface => surface === 'power_line')).toHaveLength(2)
  expect(doc.features.filter(({ houseType }) => houseType === 'clubhouse')).toHaveLength(1)
  expect(doc.features.filter(({ pathType }) => pathType === 'asphalt')).toHaveLength(3)
})

const removed = (unitId: string): SourceEdit => ({ op: 'remove', unitId })

test.each<[string, SourceEdit]>([
  ['a power tower moves', { op: 'unit', unitId: 'osmCtx.landmarks#0', value: tower(30) }],
  ['a power tower is taken down', removed('osmCtx.landmarks#1')],
  ['the power line is taken down', removed('osmCtx.infrastructureLines#0')],
  ['a cart path of no known surface moves', move('osmCtx.roadLines#2', 3)],
  ['the second largest house moves', move('osmCtx.houseRings#1', 3)],
  ['the clubhouse is taken down', removed('osmCtx.houseRings#0')],
  ['the boundary moves along its fence', move('osmGolf.courseBoundary#0', 3)],
  ['the fence at the boundary is taken down', removed('osmCtx.infrastructureLines#1')],
  ['a car park with tiers moves', move('osmCtx.landcoverRings#0', 1)],
  ['a tier moves', move('parkingTiers#1', -2)],
])('when %s, all that follows from it is drawn again', (_, edit) => {
  const rebuilt = rebuildLayoutDoc(base, applySourceEdits(sources, [edit]))
  expect(shapesOf(rebuilt)).toEqual(shapesOf(build(edit)))
})

test('a measured roof goes along with its house', () => {
  const outline = box(50, 50, 10, 10)
  const roofFaces = [{ points: box(50, 50, 10, 10), heights: [5, 5, 5, 5] }]
  const oneHouse = encodePreparedSources({
    osmCtx: { houseRings: [{ ...house(outline), roofFaces }] },
  })
  const layout = buildLayout({ ...course, sources: oneHouse }, []).layout!
  const opened: LayoutBase = { ...base, sources: oneHouse, doc: layout }
  const [pointsId] = pointListRefsOf(oneHouse.units[0]!.value)
  const roofAfter = (points: Ring) => {
    const edited = applySourceEdits(oneHouse, [{ op: 'points', pointsId: pointsId!, points }])
    return rebuildLayoutDoc(opened, edited).features[0]!.roofFaces![0]!.points
  }
  expect(roofAfter(box(57, 48, 10, 10))).toEqual(box(57, 48, 10, 10))
  expect(roofAfter(box(50, 50, 12, 10))).toEqual(outline)
})

test('the measured widths of a stream go along with it', () => {
  const stream = {
    surface: 'river',
    kind: 'stream',
    points: line(20, 60, 100)(300),
    widthSamples: [[60, 300, 9]],
  }
  const oneStream = encodePreparedSources({ osmCtx: { waterwayLines: [stream] } })
  const layout = buildLayout({ ...course, sources: oneStream }, []).layout!
  const [pointsId] = pointListRefsOf(oneStream.units[0]!.value)
  const drawn = layout.features[0]!.points.map(([x, y]): Point => [x + 5, y + 40])
  const edited = applySourceEdits(oneStream, [{ op: 'points', pointsId: pointsId!, points: drawn }])
  const moved = rebuildLayoutDoc({ ...base, sources: oneStream, doc: layout }, edited).features[0]!
  expect(moved.widthSamples).toEqual([[65, 340, 9]])
})
