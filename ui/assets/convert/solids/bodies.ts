/** Takes a surface apart into the bodies that it encloses. */
import { cross, dot, minus, type Point, unit } from './convex-hull'
import { edgeNumbers, edgesOf, holesOf, patchesOf, type Triangle, volumeIn } from './surface'

/** One side of a triangle. It turns forward where it passes the edge as the first one did. */
type Side = { triangle: number; isForward: boolean; edge: readonly [Point, Point]; corner: Point }

/**
 * Closed bodies, and whatever else hangs together. Bodies may touch each other, as planks do that
 * lie side by side. Each shows its front to the outside, which many modelling programs don't mind.
 */
export function bodiesOf(triangles: Triangle[]): Triangle[][] {
  // What is plain first: at an edge of several bodies, one that shows its back confuses all.
  const plain = separate(triangles, sides => (sides.length === 2 ? [sides] : []))
  const touching = separate(plain.open, pairsRound)
  const closed = [...plain.closed, ...touching.closed]
  return [...closed, ...patchesOf(withoutTwins(touching.open, closed))]
}

function separate(triangles: Triangle[], pairsOf: (sides: Side[]) => Side[][]) {
  const neighbours = neighboursOf(triangles, pairsOf)
  const ways = new Int8Array(triangles.length)
  const closed: Triangle[][] = []
  const open: Triangle[] = []
  for (const start of triangles.keys()) {
    if (ways[start] !== 0) continue
    ways[start] = 1
    const reached = [start]
    for (const from of reached) {
      for (const { triangle, isAlike } of neighbours[from]!) {
        if (ways[triangle] !== 0) continue
        ways[triangle] = isAlike ? ways[from]! : -ways[from]!
        reached.push(triangle)
      }
    }
    const body = reached.map(index =>
      ways[index]! < 0 ? turnedRound(triangles[index]!) : triangles[index]!,
    )
    // A sheet with a front and a back holds nothing.
    const isBody = holesOf(body).length === 0 && Math.abs(volumeIn(body)) > 1e-9
    if (isBody) closed.push(outwards(body))
    else for (const triangle of body) open.push(triangle)
  }
  return { closed, open }
}

export const outwards = (triangles: Triangle[]): Triangle[] =>
  volumeIn(triangles) >= 0 ? triangles : triangles.map(turnedRound)

const turnedRound = ({ corners: [a, b, c], isCap }: Triangle): Triangle => ({
  corners: [a, c, b],
  isCap,
})

function neighboursOf(triangles: Triangle[], pairsOf: (sides: Side[]) => Side[][]) {
  const numberOf = edgeNumbers()
  const edges = new Map<number, Side[]>()
  for (const [triangle, { corners }] of triangles.entries()) {
    for (const [at, [from, to]] of edgesOf({ corners }).entries()) {
      const { edge, turn } = numberOf([from, to])
      const side: Side = {
        triangle,
        isForward: turn > 0,
        edge: turn > 0 ? [from, to] : [to, from],
        corner: corners[(at + 2) % 3]!,
      }
      const known = edges.get(edge)
      if (known) known.push(side)
      else edges.set(edge, [side])
    }
  }
  const neighbours = triangles.map((): { triangle: number; isAlike: boolean }[] => [])
  for (const sides of edges.values()) {
    for (const [a, b] of pairsOf(sides)) {
      const isAlike = a!.isForward !== b!.isForward
      neighbours[a!.triangle]!.push({ triangle: b!.triangle, isAlike })
      neighbours[b!.triangle]!.push({ triangle: a!.triangle, isAlike })
    }
  }
  return neighbours
}

/** Where more than two meet at an edge, those belong together that have a body between them. */
function pairsRound(sides: Side[]): Side[][] {
  if (sides.length < 2) return []
  const [from, to] = sides[0]!.edge
  const along = unit(minus(to, from))
  const start = unit(cross(along, minus(sides[0]!.corner, from)))
  const across = cross(along, start)
  const around = sides
    .map(side => {
      const way = minus(side.corner, from)
      return { side, angle: Math.atan2(dot(way, across), dot(way, start)) }
    })
    // Two that lie on each other are the walls of two bodies.
    .sort((a, b) => a.angle - b.angle || Number(b.side.isForward) - Number(a.side.isForward))
  return around.flatMap(({ side }, index) => {
    const before = around.at(index - 1)!.side
    return side.isForward && !before.isForward ? [[before, side]] : []
  })
}

/** Of sheets with a front and a back one is enough, and a body needs no second skin. */
function withoutTwins(open: Triangle[], closed: Triangle[][]): Triangle[] {
  const numbers = new Map<Point, number>()
  const keyOf = ({ corners }: Triangle) =>
    corners
      .map(point => {
        if (!numbers.has(point)) numbers.set(point, numbers.size)
        return numbers.get(point)!
      })
      .sort((a, b) => a - b)
      .join()
  if (open.length === 0) return open
  const known = new Set(closed.flat().map(keyOf))
  return open.filter(triangle => {
    const key = keyOf(triangle)
    return !known.has(key) && known.add(key)
  })
}
