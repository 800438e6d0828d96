// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { PlantScene } from '../stored/plant-scene'
import { treeSet } from '../stored/tree-set.fixture'
import { createPlantPainter } from './plant-painter'

/** The middles and radii of the circles that are drawn; nothing else is. */
function circlesAt(scale: number, trees: PlantScene['trees'], isSearched = false) {
  const circles: number[][] = []
  const canvas = { width: 400, height: 400 }
  const arc = (x: number, y: number, radius: number) => circles.push([x, y, radius])
  const context = new Proxy({ canvas, arc } as unknown as CanvasRenderingContext2D, {
    get: (known, name) => Reflect.get(known, name) ?? (() => {}),
  })
  const scene = { trees, isSearched, rocks: [], picked: [] } as unknown as PlantScene
  const sheet = { context, ratio: 1, transform: { scale, tx: 0, ty: 0 } }
  createPlantPainter()(sheet, scene, { viewOrigin: 0, viewExtent: 1000 }, null)
  return circles
}

test.each([
  { where: 'over their cover', scale: 0.25, dots: [50, 51, 75] },
  { where: 'over crowns that are smaller', scale: 1, dots: [200, 204] },
])('trees that were just planted show as dots $where', ({ scale, dots }) => {
  const stored = treeSet({ x: 100, y: 100 })
  const planted = treeSet(
    { x: 200, y: 200, id: 'new:tree:1' },
    { x: 204, y: 200, id: 'new:tree:2' },
    { x: 300, y: 200, id: 'new:tree:3', crown: 30 },
  )
  expect(circlesAt(scale, [stored, planted])).toEqual(dots.map(x => [x, 200 * scale, 3]))
})

test('a planted tree still shows from afar once it is submitted, and a few of a wood', () => {
  const wood = Array.from({ length: 100 }, (_, at) => ({ x: 500 + (at % 10), y: 500 + at / 10 }))
  const trees = [{ x: 200, y: 200 }, ...wood].map(tree => ({ ...tree, source: 'player' as const }))
  const circles = circlesAt(0.25, [treeSet({ x: 100, y: 100 }, ...trees)])
  expect(circles).toContainEqual([50, 50, 3])
  expect(circles.length).toBeLessThan(6)
})

test('trees that are looked for show from afar, whoever has planted them', () => {
  const found = treeSet({ x: 100, y: 100 })
  expect(circlesAt(0.25, [found], true)).toEqual([[25, 25, 3]])
})
