import { clipRingToBox } from '../../geometry/canvas-geometry'
import type { AxisBox, Ring } from '../../geometry/point'
import { copyRingProvenance } from '../../sources/document/shape-provenance'

/** What of a ring lies inside the box, still known by its source; none when too little does. */
export function clippedRing(ring: Ring, box: AxisBox | null | undefined): Ring | undefined {
  if (ring.length < 3) return undefined
  if (!box) return ring
  const clipped = clipRingToBox(ring, box)
  return clipped.length >= 3 ? copyRingProvenance(clipped, ring) : undefined
}

export function clippedRings(
  rings: readonly Ring[] | null | undefined,
  box: AxisBox | null | undefined,
): Ring[] {
  return (rings ?? []).flatMap(ring => {
    const clipped = clippedRing(ring, box)
    return clipped ? [clipped] : []
  })
}
