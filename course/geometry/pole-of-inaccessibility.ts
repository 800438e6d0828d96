import { pointSegmentDistance, ringBounds, ringCentroid } from './canvas-geometry'
import type { Point } from './point'
import { pointInRing } from './point-in-ring'

/** Distance to the ring's outline, from inside as from outside. */
export function distanceToRing(point: Point, ring: readonly Point[]): number {
  let distance = Infinity
  let previous = ring.at(-1)
  for (const current of ring) {
    distance = Math.min(distance, pointSegmentDistance(point, previous!, current))
    previous = current
  }
  return distance
}

type Cell = { x: number; y: number; half: number; distance: number; reach: number }

/** The place inside the ring that lies farthest from its outline, to within the precision. */
export function poleOfInaccessibility(ring: readonly Point[], precision = 0.1): Point {
  const [first] = ring
  if (!first || ring.length < 3) return first ? [first[0], first[1]] : [0, 0]
  const { minX, minY, maxX, maxY } = ringBounds(ring)
  const shorterSide = Math.min(maxX - minX, maxY - minY)
  if (!(shorterSide > 0)) return [first[0], first[1]]

  const cellAt = (x: number, y: number, half: number): Cell => {
    const outline = distanceToRing([x, y], ring)
    const distance = pointInRing([x, y], ring) ? outline : -outline
    return { x, y, half, distance, reach: distance + half * Math.SQRT2 }
  }

  // A long ring thinner than the precision would otherwise ask for millions of cells.
  const size = Math.max(shorterSide, precision)
  const cells: Cell[] = []
  for (let x = minX; x < maxX; x += size) {
    for (let y = minY; y < maxY; y += size) cells.push(cellAt(x + size / 2, y + size / 2, size / 2))
  }

  let best = cellAt(...ringCentroid(ring), 0)
  const middle = cellAt((minX + maxX) / 2, (minY + maxY) / 2, 0)
  if (middle.distance > best.distance) best = middle

  for (let round = 0; round < 100_000 && cells.length > 0; round++) {
    const cell = takeFarthestReaching(cells)
    if (cell.distance > best.distance) best = cell
    if (cell.reach - best.distance <= precision) continue
    const { x, y } = cell
    const half = cell.half / 2
    cells.push(
      cellAt(x - half, y - half, half),
      cellAt(x + half, y - half, half),
      cellAt(x - half, y + half, half),
      cellAt(x + half, y + half, half),
    )
  }
  return [best.x, best.y]
}

// The order in which equal cells are taken decides between equally good places, and planted
// trees depend on the choice. A priority queue would take them in another order.
function takeFarthestReaching(cells: Cell[]): Cell {
  let farthest = 0
  for (let index = 1; index < cells.length; index++) {
    if (cells[index]!.reach > cells[farthest]!.reach) farthest = index
  }
  const taken = cells[farthest]!
  const last = cells.pop()!
  if (last !== taken) cells[farthest] = last
  return taken
}
