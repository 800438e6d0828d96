import { pointSegmentDistance } from './canvas-geometry'
import type { Point } from './point'

/**
 * Douglas-Peucker, measured against the segment and not the infinite line, so a
 * ring closed on its first point can be thinned too. Keeps both ends.
 */
export function simplifyLine<P extends Point>(line: readonly P[], tolerance: number): P[] {
  if (line.length <= 2) return [...line]
  const kept = new Set([0, line.length - 1])
  // Traced rings hold enough points to overflow the call stack.
  const open: [number, number][] = [[0, line.length - 1]]
  for (let part = open.pop(); part; part = open.pop()) {
    const [first, last] = part
    let farthest = -1
    let distance = tolerance
    for (let i = first + 1; i < last; i++) {
      const candidate = pointSegmentDistance(line[i]!, line[first]!, line[last]!)
      if (candidate > distance) {
        farthest = i
        distance = candidate
      }
    }
    if (farthest < 0) continue
    kept.add(farthest)
    open.push([first, farthest], [farthest, last])
  }
  return line.filter((_, i) => kept.has(i))
}

/** Thins a ring, open or closed; the result is open. */
export function simplifyRing<P extends Point>(ring: readonly P[], tolerance: number): P[] {
  if (ring.length <= 3) return [...ring]
  const simplified = simplifyLine([...ring, ring[0]!], tolerance)
  const first = simplified[0]!
  const last = simplified.at(-1)!
  if (simplified.length > 1 && first[0] === last[0] && first[1] === last[1]) simplified.pop()
  return simplified
}
