/**
 * Spreads trees over an area: a jittered grid that keeps clear of obstacles. The
 * jitter is seeded by the ring, so the same ring always gives the same trees, and
 * every area gets at least one tree unless one already stands in it.
 */

import {
  boxesMeet,
  grownBox,
  isInBox,
  ringBounds,
  ringCentroid,
} from '../../geometry/canvas-geometry'
import { insideTest } from '../../geometry/inside-test'
import type { AxisBox, Line, Point, Ring } from '../../geometry/point'
import { poleOfInaccessibility } from '../../geometry/pole-of-inaccessibility'
import { roundPoint } from '../../geometry/round-metres'
import { seededRandom } from '../../geometry/seeded-random'
import {
  type IndexedPlantingObstacles,
  indexPlantingObstacles,
  isBlocked,
  isCovered,
  PlantingObstacleGrid,
  type PlantingObstacles,
} from './planting-obstacles'

/** The spacings in metres that a tree area can be given. */
export const treeAreaSpacing = { min: 3, max: 30, step: 1 } as const

const defaultSpacing = 7
/** In metres. */
export const leastSpacing = 0.5
const houseClearM = 1.5
const groundClearM = 1
/** Wider than half of any road. */
const lineMarginM = 11

export function plantingPoints(
  ring: Ring,
  spacing: number | null | undefined,
  obstacles: PlantingObstacles | IndexedPlantingObstacles,
): Point[] {
  if (ring.length < 3) return []
  const step = Math.max(spacing ?? defaultSpacing, leastSpacing)
  const box = ringBounds(ring)
  const near = obstaclesNear(
    box,
    'indexed' in obstacles ? obstacles : indexPlantingObstacles(obstacles),
  )
  const grid = fileObstacles(box, near)
  const isInside = insideTest(ring)
  const isFree = (point: Point) =>
    isInside(point) && !grid.at(point).some(obstacle => isBlocked(point, obstacle))

  const planted: Point[] = []
  for (const point of jitteredGrid(box, step, seededRandom(seedOfRing(ring)))) {
    if (isFree(point)) planted.push(roundPoint(point))
  }
  if (planted.length > 0) return planted

  // Rounding may push a point over the edge of a narrow area.
  const snap = (point: Point) => {
    const snapped = roundPoint(point)
    return isInside(snapped) || !isInside(point) ? snapped : point
  }
  const firstInside = (test: (point: Point) => boolean) => {
    for (const point of finerGrid(box, step)) if (isInside(point) && test(point)) return point
    return undefined
  }
  const middle = ringCentroid(ring)
  if (isFree(middle)) return [snap(middle)]
  const pole = poleOfInaccessibility(ring, Math.min(step / 20, 0.1))
  const free = isFree(pole) ? pole : firstInside(isFree)
  if (free) return [snap(free)]
  if (near.trees.some(isInside)) return []

  // Rather too close to an obstacle than no tree at all.
  const isOpen = (point: Point) =>
    !grid.at(point).some(obstacle => isCovered(point, obstacle, groundClearM))
  return [snap(isOpen(pole) ? pole : (firstInside(isOpen) ?? pole))]
}

function obstaclesNear(box: AxisBox, obstacles: IndexedPlantingObstacles) {
  const within = <Item>(items: readonly { item: Item; box: AxisBox }[], margin: number) => {
    const reach = grownBox(box, margin)
    return items.filter(({ box }) => boxesMeet(reach, box)).map(({ item }) => item)
  }
  const treeBox = grownBox(box, obstacles.treeClearM)
  return {
    houses: within(obstacles.houses, houseClearM),
    areas: within(obstacles.areas, groundClearM),
    water: within(obstacles.water, groundClearM),
    lines: within(obstacles.lines, lineMarginM),
    trees: obstacles.trees.filter(tree => isInBox(tree, treeBox)),
    treeClearM: obstacles.treeClearM,
  }
}

function fileObstacles(box: AxisBox, near: ReturnType<typeof obstaclesNear>) {
  const grid = new PlantingObstacleGrid(box)
  for (const ring of near.houses) grid.addRing(ring, houseClearM)
  for (const ring of [...near.areas, ...near.water]) grid.addRing(ring, groundClearM)
  for (const { points, halfWidthM } of near.lines) {
    for (const [a, b] of segments(points)) grid.addSegment(a, b, halfWidthM + groundClearM)
  }
  for (const tree of near.trees) grid.addTree(tree, near.treeClearM)
  return grid
}

function segments(line: Line): [Point, Point][] {
  return line.slice(1).map((point, index) => [line[index]!, point])
}

function seedOfRing(ring: Ring): number {
  const [x, y] = ringCentroid(ring)
  const east = Math.imul(Math.round(x * 100), 73856093)
  const south = Math.imul(Math.round(y * 100), 19349663)
  return east ^ south ^ 1540483477
}

/** Every node takes two draws, wherever it falls: the trees of a ring stay when obstacles change. */
function* jitteredGrid(box: AxisBox, step: number, random: () => number): Generator<Point> {
  const jitter = 0.45 * step
  for (let y = box.minY; y <= box.maxY; y += step) {
    for (let x = box.minX; x <= box.maxX; x += step) {
      const dx = random()
      const dy = random()
      yield [x + (2 * dx - 1) * jitter, y + (2 * dy - 1) * jitter]
    }
  }
}

function* finerGrid({ minX, minY, maxX, maxY }: AxisBox, spacing: number): Generator<Point> {
  const step = Math.max(Math.min(spacing / 4, Math.min(maxX - minX, maxY - minY) / 4), 0.25)
  for (let row = 0; minY + step / 2 + row * step < maxY; row++) {
    for (let column = 0; minX + step / 2 + column * step < maxX; column++) {
      yield [minX + step / 2 + column * step, minY + step / 2 + row * step]
    }
  }
}
