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
  const squares = squaresOf(points, eps)
  const limit = eps ** 2
  const isNear = (a: Point, b: Point) => (a.x - b.x) ** 2 + (a.y - b.y) ** 2 <= limit

  function hasEnoughNeighbours(index: number) {
    const point = points[index]!
    let found = 0
    for (const { all } of squares[index]!.around) {
      for (const other of all) {
        if (isNear(point, points[other]!) && ++found >= minPts) return true
      }
    }
    return false
  }

  /** A point joins a cluster once, and then leaves the points that others look for. */
  function absorbNeighbours(index: number, cluster: number, work: number[]) {
    const point = points[index]!
    for (const { free } of squares[index]!.around) {
      for (let at = free.length - 1; at >= 0; at--) {
        const other = free[at]!
        if (!isNear(point, points[other]!)) continue
        // A point on the border of a cluster does not carry it on.
        if (labels[other] === unvisited) work.push(other)
        labels[other] = cluster
        free[at] = free.at(-1)!
        free.pop()
      }
    }
  }

  let clusters = 0
  for (const index of points.keys()) {
    if (labels[index] !== unvisited) continue
    if (!hasEnoughNeighbours(index)) {
      labels[index] = noise
      continue
    }
    const cluster = ++clusters
    const work: number[] = []
    absorbNeighbours(index, cluster, work)
    for (const next of work) {
      if (hasEnoughNeighbours(next)) absorbNeighbours(next, cluster, work)
    }
  }
  return labels
}

type Square = { all: number[]; free: number[]; around: Square[] }

/** The square in which each point lies. Only points of the squares around it can be near. */
function squaresOf(points: readonly Point[], eps: number): Square[] {
  // A little wider than the reach, or rounding could put two neighbours two squares apart.
  const side = eps * 1.001 || 1
  const keyOf = (x: number, y: number) => x * 2 ** 24 + y
  const keys = points.map(({ x, y }) => keyOf(Math.floor(x / side), Math.floor(y / side)))
  const squares = new Map<number, Square>()
  for (const [key, all] of groupBy(points.keys(), index => keys[index]!)) {
    squares.set(key, { all, free: [...all], around: [] })
  }
  for (const [key, square] of squares) {
    for (const column of [-1, 0, 1]) {
      for (const row of [-1, 0, 1]) {
        const near = squares.get(key + keyOf(column, row))
        if (near) square.around.push(near)
      }
    }
  }
  return keys.map(key => squares.get(key)!)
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
