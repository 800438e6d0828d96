import { pointSegmentDistance, ringBounds, ringCentroid } from './canvas-geometry'
import { insideTest } from './inside-test'
import { outlineDistance } from './outline-distance'
import type { Point } from './point'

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

  const distanceTo = outlineDistance(ring)
  const isInside = insideTest(ring)
  const cellAt = (x: number, y: number, half: number): Cell => {
    const outline = distanceTo([x, y])
    const distance = isInside([x, y]) ? outline : -outline
    return { x, y, half, distance, reach: distance + half * Math.SQRT2 }
  }

  // A long ring thinner than the precision would otherwise ask for millions of cells.
  const size = Math.max(shorterSide, precision)
  const cells = new CellQueue()
  for (let x = minX; x < maxX; x += size) {
    for (let y = minY; y < maxY; y += size) cells.add(cellAt(x + size / 2, y + size / 2, size / 2))
  }

  let best = cellAt(...ringCentroid(ring), 0)
  const middle = cellAt((minX + maxX) / 2, (minY + maxY) / 2, 0)
  if (middle.distance > best.distance) best = middle

  for (let round = 0; round < 100_000; round++) {
    const cell = cells.takeFarthestReaching()
    if (!cell) break
    if (cell.distance > best.distance) best = cell
    if (cell.reach - best.distance <= precision) continue
    const { x, y } = cell
    const half = cell.half / 2
    cells.add(cellAt(x - half, y - half, half))
    cells.add(cellAt(x + half, y - half, half))
    cells.add(cellAt(x - half, y + half, half))
    cells.add(cellAt(x + half, y + half, half))
  }
  return [best.x, best.y]
}

/**
 * The order in which equal cells are taken decides between equally good places, and planted
 * trees depend on the choice: the first in the list goes first, and the last takes its place.
 * A long thin ring has hundreds of thousands of cells, so rounds of pairs find the first.
 */
class CellQueue {
  private readonly cells: Cell[] = []
  /** The places of all cells, then of the winners among each two, up to a single one. */
  private readonly rounds: number[][] = [[]]

  add(cell: Cell): void {
    const place = this.cells.push(cell) - 1
    this.rounds[0]!.push(place)
    this.compareAgain(place)
  }

  takeFarthestReaching(): Cell | undefined {
    const farthest = this.rounds.at(-1)![0]
    if (farthest === undefined) return undefined
    const taken = this.cells[farthest]
    const last = this.cells.pop()!
    this.rounds[0]!.pop()
    if (farthest < this.cells.length) this.cells[farthest] = last
    this.compareAgain(this.cells.length)
    if (farthest < this.cells.length) this.compareAgain(farthest)
    return taken
  }

  private compareAgain(changed: number): void {
    let place = changed
    for (let round = 0; round + 1 < this.rounds.length || this.rounds[round]!.length > 1; round++) {
      const playing = this.rounds[round]!
      const winners = (this.rounds[round + 1] ??= [])
      place >>= 1
      const first = playing[2 * place]
      const second = playing[2 * place + 1]
      if (first === undefined) winners.length = place
      else winners[place] = second !== undefined && this.reaches(second, first) ? second : first
    }
  }

  private reaches(place: number, other: number): boolean {
    return this.cells[place]!.reach > this.cells[other]!.reach
  }
}
