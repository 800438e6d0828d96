/** Recognises equal rings, whatever their first node and direction. */

import { clipRingToBox } from '../../geometry/canvas-geometry'
import { cleanRing } from '../../geometry/clean-ring'
import type { AxisBox, Point, Ring } from '../../geometry/point'
import { osmRingSourceOf } from '../../sources/document/shape-provenance'

export function ringKey(ring: Ring, box?: AxisBox): string | undefined {
  if (!ring.every(([x, y]) => Number.isFinite(x) && Number.isFinite(y))) return undefined
  const points = cleanRing(box ? clipRingToBox(ring, box) : ring).map(
    ([x, y]): Point => [Math.round(x * 1e6), Math.round(y * 1e6)],
  )
  if (points.length < 3) return undefined
  const bothWays = [points, [...points].reverse()].map(way => JSON.stringify(leastRotation(way)))
  return bothWays.sort()[0]
}

/** The rotation of a closed sequence that comes first in order, found in one pass. */
function leastRotation(points: readonly Point[]): Point[] {
  const count = points.length
  let i = 0
  let j = 1
  let k = 0
  while (i < count && j < count && k < count) {
    const a = points[(i + k) % count]!
    const b = points[(j + k) % count]!
    const order = a[0] - b[0] || a[1] - b[1]
    if (order === 0) {
      k++
      continue
    }
    if (order > 0) i += k + 1
    else j += k + 1
    if (i === j) {
      if (order > 0) i++
      else j++
    }
    k = 0
  }
  const start = Math.min(i, j)
  return [...points.slice(start), ...points.slice(0, start)]
}

/** Drops rings that the same map element already gave: two lakes can list one island. */
export function dropDuplicateRings(rings: readonly Ring[], box?: AxisBox): Ring[] {
  const seen = new Set<string>()
  return rings.filter(ring => {
    const source = osmRingSourceOf(ring)
    const key = source && ringKey(ring, box)
    if (!source || !key) return true
    const own = JSON.stringify([source.elementRef, source.memberRef, source.memberRole, key])
    if (seen.has(own)) return false
    seen.add(own)
    return true
  })
}
