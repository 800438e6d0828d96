/**
 * Finds where shots land close together (DBSCAN): a club swung fully and halfway
 * shows as two groups, and single mishits belong to none.
 */
import { medianOf } from './averages'
import { groupBy } from './group-by'

type Point = { x: number; y: number }

const unvisited = -1
const noise = 0

/** One label for each point: 0 for noise, else the number of its cluster. */
export function dbscanLabels(points: readonly Point[], eps: number, minPts: number): number[] {
  const labels = points.map(() => unvisited)
  const grid = gridOf(points, eps)
  const isNear = (a: Point, b: Point) => (a.x - b.x) ** 2 + (a.y - b.y) ** 2 <= eps ** 2

  function hasEnoughNeighbours(point: Point) {
    let found = 0
    for (const cell of grid.around(point, 'all')) {
      for (const index of cell) {
        if (isNear(point, points[index]!) && ++found >= minPts) return true
      }
    }
    return false
  }

  /** Each point joins a cluster once, and leaves the cells in which others are looked for. */
  function absorbNeighbours(point: Point, cluster: number, work: number[]) {
    for (const cell of grid.around(point, 'free')) {
      for (let at = cell.length - 1; at >= 0; at--) {
        const index = cell[at]!
        if (!isNear(point, points[index]!)) continue
        // A point on the border of a cluster does not carry it on.
        if (labels[index] === unvisited) work.push(index)
        labels[index] = cluster
        cell[at] = cell.at(-1)!
        cell.pop()
      }
    }
  }

  let clusters = 0
  points.forEach((point, index) => {
    if (labels[index] !== unvisited) return
    if (!hasEnoughNeighbours(point)) {
      labels[index] = noise
      return
    }
    const cluster = ++clusters
    const work: number[] = []
    absorbNeighbours(point, cluster, work)
    for (const next of work) {
      if (hasEnoughNeighbours(points[next]!)) absorbNeighbours(points[next]!, cluster, work)
    }
  })
  return labels
}

/** Points by square, so that only those of nine squares can be neighbours. */
function gridOf(points: readonly Point[], eps: number) {
  // A little wider than the reach, or rounding could put two neighbours two squares apart.
  const side = eps * 1.001 || 1
  const column = (value: number) => Math.floor(value / side)
  const keyOf = (x: number, y: number) => x * 2 ** 24 + y
  const all = groupBy(points.keys(), index => {
    const { x, y } = points[index]!
    return keyOf(column(x), column(y))
  })
  const free = new Map([...all].map(([key, cell]) => [key, [...cell]]))
  const cells = { all, free }
  return {
    *around({ x, y }: Point, which: keyof typeof cells) {
      for (let dx = -1; dx <= 1; dx++) {
        for (let dy = -1; dy <= 1; dy++) {
          const cell = cells[which].get(keyOf(column(x) + dx, column(y) + dy))
          if (cell) yield cell
        }
      }
    },
  }
}

export type ShotCluster<Shot> = { id: number; shots: Shot[]; medianCarryYards: number }

/** The clusters, largest first, and the shots that are in none. */
export function dbscanShots<Shot>(
  shots: readonly Shot[],
  carryOf: (shot: Shot) => number,
  offlineOf: (shot: Shot) => number,
  { epsYards = 15, minPts = 3 }: { epsYards?: number; minPts?: number } = {},
): { clusters: ShotCluster<Shot>[]; noise: Shot[] } {
  const points = shots.map(shot => ({ x: offlineOf(shot), y: carryOf(shot) }))
  const labels = dbscanLabels(points, epsYards, minPts)
  const groups = groupBy(shots.keys(), index => labels[index]!)
  const shotsOf = (indexes: number[] = []) => indexes.map(index => shots[index]!)
  const alone = shotsOf(groups.get(noise))
  groups.delete(noise)
  const clusters = [...groups.values()]
    .sort((a, b) => b.length - a.length)
    .map((indexes, place) => {
      const own = shotsOf(indexes)
      return { id: place + 1, shots: own, medianCarryYards: medianOf(own.map(carryOf)) }
    })
  return { clusters, noise: alone }
}
