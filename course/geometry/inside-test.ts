import { ringBounds } from './canvas-geometry'
import { isEdgeCounted, type PlanePoint } from './point-in-ring'

const leastBandHeight = 8

/**
 * Answers as `pointInRing` does, for asking about very many points of one ring: the
 * edges are sorted into bands, and only those at the point's height are looked at.
 */
export function insideTest(ring: readonly PlanePoint[]): (point: PlanePoint) => boolean {
  const { minY, maxY } = ringBounds(ring)
  // One misplaced node may lie a thousand kilometres away, and must not fill the memory with bands.
  const bandHeight = Math.max(leastBandHeight, (maxY - minY) / ring.length)
  const bandOf = (y: number) => Math.floor((y - minY) / bandHeight)
  const bands = Array.from(
    { length: ring.length && bandOf(maxY) + 1 },
    (): [PlanePoint, PlanePoint][] => [],
  )
  ring.forEach((to, index) => {
    const from = ring.at(index - 1)!
    const edge: [PlanePoint, PlanePoint] = [from, to]
    const last = bandOf(Math.max(from[1], to[1]))
    for (let band = bandOf(Math.min(from[1], to[1])); band <= last; band++) {
      bands[band]!.push(edge)
    }
  })
  return point => {
    let inside = false
    for (const [from, to] of bands[bandOf(point[1])] ?? []) {
      if (isEdgeCounted(point, from, to)) inside = !inside
    }
    return inside
  }
}
