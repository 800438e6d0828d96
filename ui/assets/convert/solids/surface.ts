/** Surfaces made of triangles, which hang together where two share an edge. */
import { cross, lengthOf, minus, type Point, volumeUnder } from './convex-hull'

export type Triangle = {
  corners: readonly [Point, Point, Point]
  /** Closes a cut or a hole; it is no part of what is seen. */
  isCap?: boolean
}

type Edge = readonly [from: Point, to: Point]

/** An outline, and the area inside as seen along each axis. */
export type Hole = { points: Point[]; areas: Point }

export const edgesOf = ({ corners: [a, b, c] }: Triangle): Edge[] => [
  [a, b],
  [b, c],
  [c, a],
]

/** A number for each edge, whichever way it is passed. */
export function edgeNumbers() {
  const numbers = new Map<Point, number>()
  const numberOf = (point: Point) => {
    const known = numbers.get(point)
    if (known !== undefined) return known
    numbers.set(point, numbers.size)
    return numbers.size - 1
  }
  return ([from, to]: Edge) => {
    const [a, b] = [numberOf(from), numberOf(to)]
    return { edge: Math.min(a, b) * 2 ** 26 + Math.max(a, b), turn: a < b ? 1 : -1 }
  }
}

/** Parts of a surface that hang together. Two that only touch at a corner are apart. */
export function patchesOf(triangles: Triangle[]): Triangle[][] {
  // Each triangle points towards one that stands for its whole patch.
  const above = triangles.map((_, index) => index)
  const patchOf = (triangle: number) => {
    let top = triangle
    while (above[top] !== top) top = above[top] = above[above[top]!]!
    return top
  }
  const numberOf = edgeNumbers()
  const owners = new Map<number, number>()
  for (const [index, triangle] of triangles.entries()) {
    for (const at of edgesOf(triangle)) {
      const { edge } = numberOf(at)
      const owner = owners.get(edge)
      if (owner === undefined) owners.set(edge, index)
      else above[patchOf(index)] = patchOf(owner)
    }
  }
  const patches = new Map<number, Triangle[]>()
  for (const [index, triangle] of triangles.entries()) {
    const top = patchOf(index)
    const patch = patches.get(top)
    if (patch) patch.push(triangle)
    else patches.set(top, [triangle])
  }
  return [...patches.values()]
}

/** Its open edges: a closed surface passes each as often one way as the other. */
function rimOf(triangles: Triangle[]): Edge[] {
  const numberOf = edgeNumbers()
  const open = new Map<number, { turns: number; at: Edge }>()
  for (const triangle of triangles) {
    for (const at of edgesOf(triangle)) {
      const { edge, turn } = numberOf(at)
      const known = open.get(edge)
      if (known) known.turns += turn
      else open.set(edge, { turns: turn, at: turn > 0 ? at : [at[1], at[0]] })
    }
  }
  return [...open.values()].flatMap(({ turns, at }) =>
    new Array<Edge>(Math.abs(turns)).fill(turns > 0 ? at : [at[1], at[0]]),
  )
}

/** What closes every hole by itself. */
export const capsOf = (triangles: Triangle[]): Triangle[] =>
  holesOf(triangles).flatMap(({ points }) =>
    points
      .slice(2)
      .map(
        (to, index): Triangle => ({ corners: [points[0]!, to, points[index + 1]!], isCap: true }),
      )
      .filter(({ corners: [a, b, c] }) => a !== b && b !== c && a !== c),
  )

/** Of what a closed surface holds; negative when it shows its back. */
export const volumeIn = (triangles: Triangle[]) =>
  triangles.reduce((sum, { corners }) => sum + volumeUnder(corners, triangles[0]!.corners[0]), 0)

export const areaOf = (triangles: Triangle[]) =>
  triangles.reduce(
    (sum, { corners: [a, b, c] }) => sum + lengthOf(cross(minus(b, a), minus(c, a))) / 2,
    0,
  )

export function holesOf(triangles: Triangle[]): Hole[] {
  const next = new Map<Point, Point[]>()
  for (const [from, to] of rimOf(triangles)) next.set(from, [...(next.get(from) ?? []), to])
  const holes: Hole[] = []
  for (const start of next.keys()) {
    const points: Point[] = []
    for (let at: Point | undefined = start; at; at = next.get(at)?.pop()) points.push(at)
    if (points.length < 3) continue
    const areas: [number, number, number] = [0, 0, 0]
    for (const [index, point] of points.slice(1).entries()) {
      const side = cross(minus(points[index]!, start), minus(point, start))
      for (let axis = 0; axis < 3; axis++) areas[axis]! += side[axis]! / 2
    }
    holes.push({ points, areas })
  }
  return holes
}

/** The triangles of a mesh, each once. A sheet may have one for either side. */
export function surfaceOf(positions: Float32Array, indices: Uint32Array): Triangle[] {
  const points = new Map<string, Point>()
  const pointAt = (corner: number): Point => {
    const [x, y, z] = [0, 1, 2].map(
      axis => Math.round(positions[corner * 3 + axis]! * 10_000) / 10_000 + 0,
    ) as [number, number, number]
    const key = `${x} ${y} ${z}`
    const known = points.get(key)
    if (known) return known
    const point: Point = [x, y, z]
    points.set(key, point)
    return point
  }
  const known = new Set<string>()
  const triangles: Triangle[] = []
  const corner = Array.from({ length: positions.length / 3 }, (_, index) => pointAt(index))
  const numbers = new Map([...points.values()].map((point, index) => [point, index]))
  for (let at = 0; at < indices.length; at += 3) {
    const corners = [0, 1, 2].map(step => corner[indices[at + step]!]!)
    const [a, b, c] = corners.map(point => numbers.get(point)!) as [number, number, number]
    const key = (a < b && a < c ? [a, b, c] : b < c ? [b, c, a] : [c, a, b]).join()
    if (a === b || b === c || a === c || known.has(key)) continue
    known.add(key)
    triangles.push({ corners: corners as unknown as Triangle['corners'] })
  }
  return triangles
}
