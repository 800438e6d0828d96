/** Where straight lines meet the edges of a closed ring. */
import type { Point, Ring } from './point'

interface Crossing {
  /** Along the line, in lengths of its direction. */
  t: number
  /** Along the edge, 0 at its start and 1 at its end. */
  edge: number
}

function crossingsOf([ox, oy]: Point, [dx, dy]: Point, ring: Ring): Crossing[] {
  const crossings: Crossing[] = []
  for (const [index, [ax, ay]] of ring.entries()) {
    const [bx, by] = ring[(index + 1) % ring.length]!
    const ex = bx - ax
    const ey = by - ay
    const determinant = dx * ey - dy * ex
    if (Math.abs(determinant) < 1e-12) continue
    crossings.push({
      t: ((ax - ox) * ey - (ay - oy) * ex) / determinant,
      edge: ((ax - ox) * dy - (ay - oy) * dx) / determinant,
    })
  }
  return crossings
}

/** How far the ring's edge lies ahead; infinite when the ray meets none. */
export function rayToEdge(origin: Point, direction: Point, ring: Ring): number {
  const ahead = crossingsOf(origin, direction, ring)
    .filter(({ t, edge }) => t > 1e-9 && edge >= -1e-9 && edge <= 1 + 1e-9)
    .map(({ t }) => t)
  return Math.min(Number.POSITIVE_INFINITY, ...ahead)
}

/**
 * The stretches of an endless line that lie inside the ring, as distances from the origin.
 * None when the line only grazes the ring, so that inside and outside cannot be told apart.
 */
export function insideStretches(
  origin: Point,
  direction: Point,
  ring: Ring,
): [from: number, to: number][] {
  const ends = crossingsOf(origin, direction, ring)
    .filter(({ edge }) => edge >= 0 && edge < 1)
    .map(({ t }) => t)
    .sort((a, b) => a - b)
    .filter((t, index, all) => index === 0 || t - all[index - 1]! > 1e-9)
  if (ends.length % 2 === 1) return []
  const stretches: [number, number][] = []
  for (let index = 0; index < ends.length; index += 2) {
    stretches.push([ends[index]!, ends[index + 1]!])
  }
  return stretches
}

export function longestChordMidpoint(
  ring: Ring,
  origin: Point,
  direction: Point,
): Point | undefined {
  let longest: [number, number] | undefined
  for (const stretch of insideStretches(origin, direction, ring)) {
    if (!longest || stretch[1] - stretch[0] > longest[1] - longest[0]) longest = stretch
  }
  if (!longest) return undefined
  const middle = (longest[0] + longest[1]) / 2
  return [origin[0] + direction[0] * middle, origin[1] + direction[1] * middle]
}
