import { catmullRomControls, roundedCornerRing } from '../../geometry/bezier'
import { pointSegmentDistance } from '../../geometry/canvas-geometry'
import { cleanRing } from '../../geometry/clean-ring'
import type { Line, Point, Ring } from '../../geometry/point'
import { simplifyRing } from '../../geometry/simplify-line'

const cornerRadius = 1.5

/** As few corners as the tolerance in metres allows, but at least three where possible. */
function simplifyOutline(ring: readonly Point[], tolerance: number): Ring {
  const outline = simplifyRing(cleanRing(ring), tolerance)
  while (outline.length > 3) {
    let flattest = -1
    let least = tolerance
    for (const [index, point] of outline.entries()) {
      const next = outline[(index + 1) % outline.length]!
      const distance = pointSegmentDistance(point, outline.at(index - 1)!, next)
      if (distance < least) {
        least = distance
        flattest = index
      }
    }
    if (flattest < 0) break
    outline.splice(flattest, 1)
  }
  return outline
}

/** Four corners make a rectangle with rounded corners, any other number a smooth outline. */
export function outlineShape(
  ring: readonly Point[],
  tolerance: number,
): { points: Ring; bezierControls: Line[] } | undefined {
  const points = simplifyOutline(ring, tolerance)
  if (points.length < 3) return undefined
  if (points.length === 4) return roundedCornerRing(points, cornerRadius)
  return { points, bezierControls: catmullRomControls(points, true) }
}
