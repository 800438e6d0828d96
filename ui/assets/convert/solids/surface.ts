/** Surfaces made of triangles, which hang together where two share an edge. */
import { cross, lengthOf, minus, type Point, volumeUnder } from './convex-hull'

export type Triangle = {
  corners: readonly [Point, Point, Point]
  /** Closes a cut or a hole; it is no part of what is seen. */
  isCap?: boolean
}

type Edge = readonly [from: Point, to: Point]

/** Part of a surface that hangs together, with the edges at which it is open. */
export type Patch = { triangles: Triangle[]; rim: Edge[] }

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

/** Two that only touch at a corner are apart. */
export function patchesOf(triangles: Triangle[]): Patch[] {
  // Each triangle points towards one that stands for its whole patch.
  const above = triangles.map((_, index) => index)
  const patchOf = (triangle: number) => {
    let top = triangle
    while (above[top] !== top) top = above[top] = above[above[top]!]!
    return top
  }
  const numberOf = edgeNumbers()
  const shared = new Map<number, { triangle: number; turns: number; at: Edge }>()
  for (const [index, triangle] of triangles.entries()) {
    for (const at of edgesOf(triangle)) {
      const { edge, turn } = numberOf(at)
      const known = shared.get(edge)
      if (known) {
        above[patchOf(index)] = patchOf(known.triangle)
        known.turns += turn
      } else shared.set(edge, { triangle: index, turns: turn, at: turn > 0 ? at : [at[1], at[0]] })
    }
  }
  const patches = new Map<number, Patch>()
  for (const [index, triangle] of triangles.entries()) {
    const top = patchOf(index)
    const patch = patches.get(top)
    if (patch) patch.triangles.push(triangle)
    else patches.set(top, { triangles: [triangle], rim: [] })
  }
  // A closed surface passes each edge as often one way as the other.
  for (const { triangle, turns, at } of shared.values()) {
    const edge: Edge = turns > 0 ? at : [at[1], at[0]]
    for (let turn = 0; turn < Math.abs(turns); turn++) {
      patches.get(patchOf(triangle))!.rim.push(edge)
    }
  }
  return [...patches.values()]
}

/** The patch with its rim closed. */
export const capped = ({ triangles, rim }: Patch): Triangle[] => [
  ...triangles,
  ...rim
    .filter(edge => !edge.includes(rim[0]![0]))
    .map(([from, to]): Triangle => ({ corners: [rim[0]![0], to, from], isCap: true })),
]

/** Of what a closed surface holds; negative when it shows its back. */
export const volumeIn = (triangles: Triangle[]) =>
  triangles.reduce((sum, { corners }) => sum + volumeUnder(corners, triangles[0]!.corners[0]), 0)

export const areaOf = (triangles: Triangle[]) =>
  triangles.reduce(
    (sum, { corners: [a, b, c] }) => sum + lengthOf(cross(minus(b, a), minus(c, a))) / 2,
    0,
  )

/** The area of each hole that the rim runs round. */
export function holesOf(rim: Edge[]): { points: Point[]; area: number }[] {
  const next = new Map<Point, Point[]>()
  for (const [from, to] of rim) next.set(from, [...(next.get(from) ?? []), to])
  const holes = []
  for (const start of next.keys()) {
    const points: Point[] = []
    for (let at: Point | undefined = start; at; at = next.get(at)?.pop()) points.push(at)
    if (points.length < 3) continue
    const sum = [0, 0, 0]
    for (const [index, point] of points.slice(1).entries()) {
      const side = cross(minus(points[index]!, start), minus(point, start))
      for (let axis = 0; axis < 3; axis++) sum[axis]! += side[axis]! / 2
    }
    holes.push({ points, area: Math.hypot(...sum) })
  }
  return holes
}

/** The triangles of a mesh, each once, and all of a patch turned the same way. */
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
    const key = corners.map(point => numbers.get(point)!).sort((a, b) => a - b)
    if (new Set(key).size < 3 || known.has(key.join())) continue
    known.add(key.join())
    triangles.push({ corners: corners as unknown as Triangle['corners'] })
  }
  return turnedAlike(triangles)
}

/** Modelling programs often leave some triangles with their back to the outside. */
function turnedAlike(triangles: Triangle[]): Triangle[] {
  const numberOf = edgeNumbers()
  const edges = triangles.map(triangle => edgesOf(triangle).map(numberOf))
  const sharing = new Map<number, { triangle: number; turn: number }[]>()
  for (const [triangle, own] of edges.entries()) {
    for (const { edge, turn } of own) {
      const both = sharing.get(edge)
      if (both) both.push({ triangle, turn })
      else sharing.set(edge, [{ triangle, turn }])
    }
  }
  const ways = new Int8Array(triangles.length)
  for (const start of triangles.keys()) {
    if (ways[start] !== 0) continue
    ways[start] = 1
    const reached = [start]
    while (reached.length > 0) {
      const from = reached.pop()!
      for (const { edge, turn } of edges[from]!) {
        const both = sharing.get(edge)!
        // Where more than two meet, nobody knows which belong together.
        if (both.length !== 2) continue
        const other = both.find(({ triangle }) => triangle !== from)!
        if (!other || ways[other.triangle] !== 0) continue
        ways[other.triangle] = other.turn === turn ? -ways[from]! : ways[from]!
        reached.push(other.triangle)
      }
    }
  }
  return triangles.map((triangle, index) => {
    const [a, b, c] = triangle.corners
    return ways[index]! < 0 ? { corners: [a, c, b] } : triangle
  })
}
