/** Pulls an out-of-bounds line onto the fences that it runs along. */
import { pointSegmentDistance } from './canvas-geometry'
import type { Point, Ring } from './point'
import type { SegmentGrid } from './segment-grid'

interface Node {
  point: Point
  /** The fence segment that the node was pulled onto. */
  seg?: number
}

const shortestStretchM = 0.5
const sameSpotM = 0.05
const touchingM = 1e-6

const distance = (a: Point, b: Point) => Math.hypot(b[0] - a[0], b[1] - a[1])

/** Snaps to the first fences, then to the second ones; none when neither is near. */
export function snapRingToFences(
  ring: Ring,
  first: SegmentGrid,
  second: SegmentGrid,
): Ring | undefined {
  const snapped = snapRingAlong(ring, first)
  return snapRingAlong(snapped ?? ring, second) ?? snapped
}

export function snapRingAlong(ring: Ring, grid: SegmentGrid): Ring | undefined {
  if (grid.isEmpty || ring.length < 3) return undefined
  const isClosed = ring.length > 3 && distance(ring[0]!, ring.at(-1)!) <= touchingM
  const snapped = snapEdges(isClosed ? ring.slice(0, -1) : ring, grid)
  const first = snapped.findIndex(({ seg }) => seg !== undefined)
  if (first < 0) return undefined
  const nodes = withoutRepeats(snapped)
  const start = nodes.findIndex(({ seg }) => seg !== undefined)
  const joined = joinSnapped([...nodes.slice(start), ...nodes.slice(0, start)], grid)
  return joined.length >= 3 ? joined : undefined
}

function snapEdges(ring: Ring, grid: SegmentGrid): Node[] {
  const nodes: Node[] = []
  for (const [index, a] of ring.entries()) {
    const b = ring[(index + 1) % ring.length]!
    const length = distance(a, b)
    if (length < touchingM) continue
    const u: Point = [(b[0] - a[0]) / length, (b[1] - a[1]) / length]
    nodes.push({ point: a })
    let cursor = 0
    const stretches = grid.alongWith(a, b).sort((m, n) => m.lo - n.lo || m.seg - n.seg)
    for (const { lo, hi, seg } of stretches) {
      const start = Math.max(lo, cursor)
      if (hi - start < shortestStretchM) continue
      const [from, to] = [start, hi].map(t => ({
        own: { point: [a[0] + u[0] * t, a[1] + u[1] * t] as Point },
        fence: { point: grid.pointAt(seg, a, u, t), seg },
      }))
      const leaves = (end: typeof from) => distance(end!.own.point, end!.fence.point) > sameSpotM
      if (leaves(from)) nodes.push(from!.own)
      nodes.push(from!.fence, to!.fence)
      if (leaves(to)) nodes.push(to!.own)
      cursor = hi
    }
  }
  return nodes
}

/** Of two nodes in one spot the one on a fence stays. */
function withoutRepeats(nodes: readonly Node[]): Node[] {
  const kept: Node[] = []
  for (const node of nodes) {
    const last = kept.at(-1)
    if (!last || distance(last.point, node.point) >= sameSpotM) kept.push(node)
    else if (node.seg !== undefined) kept[kept.length - 1] = node
  }
  while (kept.length > 1 && distance(kept[0]!.point, kept.at(-1)!.point) <= sameSpotM) {
    const last = kept.pop()!
    if (last.seg !== undefined) kept[0] = last
  }
  return kept
}

/** Drops the nodes between two snapped ones where the fences themselves lead from one to the other. */
function joinSnapped(nodes: readonly Node[], grid: SegmentGrid): Ring {
  const ring: Ring = []
  let index = 0
  while (index < nodes.length) {
    const from = nodes[index]!
    ring.push(from.point)
    let next = index + 1
    while (next < nodes.length && nodes[next]!.seg === undefined) next++
    const between = nodes.slice(index + 1, next).map(({ point }) => point)
    const to = nodes[next % nodes.length]!
    index = next
    if (between.length === 0) continue

    const isAlong = (path: readonly Point[]) =>
      between.every(point =>
        path.some(
          (end, leg) => leg > 0 && pointSegmentDistance(point, path[leg - 1]!, end) <= grid.alongM,
        ),
      )
    const corner = commonEnd(from.seg!, to.seg!, grid)
    if (corner && isAlong([from.point, corner, to.point])) ring.push(corner)
    else if (!isAlong([from.point, to.point])) ring.push(...between)
  }
  return ring
}

/** None on one and the same segment: the line would run out to its end and back. */
function commonEnd(first: number, second: number, grid: SegmentGrid): Point | undefined {
  if (first === second) return undefined
  const others = grid.segs[second]!
  return grid.segs[first]!.find(end => others.some(other => distance(end, other) <= touchingM))
}
