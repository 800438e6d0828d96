import { expect, test } from 'vitest'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { shape, square } from '../shapes.fixture'
import { findInsertion, pickHandle, pickOverlay, pickShape, pickVertex } from './picking'
import { viewSizes } from './view-sizes'
import { framing, wheelFactor, zoomedAbout } from './viewport'

const green = shape('green', { points: square(50) })
const woods = shape('woods', { surface: 'trees', points: square(50) })
const path = shape('path', {
  renderType: 'line',
  points: [
    [0, 25],
    [50, 25],
  ],
  strokeWidth: 2,
})
const kerb = {
  ...path,
  id: 'kerb',
  points: path.points.map(([x, y]): [number, number] => [x, y + 2]),
}
const tree = shape('tree', { renderType: 'point', surface: 'trees', points: [[25, 10]] })

test.each<[string, LayoutFeature[], [number, number], string | undefined]>([
  ['a line under an area', [path, green], [20, 27], 'path'],
  ['a line rather than the one beside it', [path, kerb], [20, 25.5], 'path'],
  ['a dot under an area', [tree, green], [25, 13], 'tree'],
  ['the area under the middle of an outline', [green, woods], [20, 40], 'green'],
  ['an outline near its edge', [green, woods], [1, 40], 'woods'],
  ['nothing beside them all', [green, woods, path], [80, 80], undefined],
])('a press takes %s', (_, shapes, point, id) => {
  expect(pickShape(shapes, point, 1, 1)?.id).toBe(id)
})

test('of two vertices in one place the selected shape gets its own', () => {
  const other = shape('other', { points: square(50) })
  const pick = (selected: string[]) =>
    pickVertex([green, other], new Set(selected), [1, 0], 5, 1)?.shape.id
  expect([pick([]), pick(['green']), pick(['green', 'other'])]).toEqual(['other', 'green', 'other'])
})

test('a press takes no vertex of the ground, unless that is selected, nor of a shape too small to show any', () => {
  const ground = shape('ground', { surface: 'deep_rough', points: square(50) })
  const pick = (shapes: LayoutFeature[], selected: string[] = [], pointRadius = 1) =>
    pickVertex(shapes, new Set(selected), [1, 24], 30, pointRadius)?.shape.id
  expect(pick([ground])).toBeUndefined()
  expect(pick([ground], ['ground'])).toBe('ground')
  expect(pick([ground, green, path])).toBe('path')
  expect(pick([ground, green])).toBe('green')
  expect(pick([green], ['green'], 10)).toBeUndefined()
})

test('of two handles near the pointer the nearer one is taken', () => {
  const bent = shape('bent', {
    renderType: 'line',
    points: [
      [0, 0],
      [30, 0],
    ],
    curveEnabled: true,
    curveMode: 'bezier',
    bezierControls: [
      [
        [10, 0],
        [16, 0],
      ],
    ],
  })
  expect(pickHandle(bent, 0, [15, 0], 6)?.position).toEqual([16, 0])
})

test('a vertex goes into the edge nearest to the pointer', () => {
  expect(findInsertion(green, [51, 20], 5)).toEqual({ index: 2, position: [50, 20] })
  expect(findInsertion(green, [-1, 20], 5)).toEqual({ index: 4, position: [0, 20] })
  expect(findInsertion(green, [25, 25], 5)).toBeUndefined()
})

test('a turned picture is taken where it lies', () => {
  const plan = {
    id: 'p',
    url: 'x',
    visible: true,
    opacity: 1,
    locked: false,
    offsetX: 0,
    offsetY: 40,
    aspect: 0.2,
    rotationDeg: 90,
  }
  expect(pickOverlay([plan], 100, [50, 5])?.id).toBe('p')
  expect(pickOverlay([plan], 100, [5, 50])).toBeUndefined()
})

test('the wheel keeps the place under the pointer, also at the last zoom', () => {
  expect(wheelFactor(3)).toBeCloseTo(0.729)
  const view = { panX: 5, panY: 7, zoom: 400 }
  expect(zoomedAbout(view, [10, 10], 1.1)).toEqual(view)
})

test('a green picked from a list fills a third of the map', () => {
  const view = { origin: 0, extent: 2000 }
  const box = { minX: 500, minY: 500, maxX: 600, maxY: 550 }
  expect(framing(box, view, 1)).toEqual({
    zoom: 6.6,
    panX: 1000 - 550 * 6.6,
    panY: 1000 - 525 * 6.6,
  })
  expect(framing({ ...box, maxX: 500, maxY: 500 }, view, 3).zoom).toBe(3)
})

test('marks are as large in pixels at every zoom', () => {
  expect(viewSizes(1000, 2000, 4)).toMatchObject({
    pixelsPerMetre: 2,
    lineWidth: 1,
    pointRadius: 2,
  })
  expect(viewSizes(0, 2000, 1)).toMatchObject({ pixelsPerMetre: null, lineWidth: 2.75 })
})
