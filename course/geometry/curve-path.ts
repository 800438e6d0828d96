/** Outlines as SVG path text. */
import type { Point, Ring } from './point'

const written = ([x, y]: Point) => `${x.toFixed(2)} ${y.toFixed(2)}`

/** The closed ring as a smooth curve: a cardinal spline, Catmull-Rom at tension 0. */
export function densifyClosedRing(
  ring: readonly Point[],
  tension = 0.5,
  samplesPerSegment = 8,
): Ring {
  if (ring.length < 3) return [...ring]
  const reach = (1 - Math.min(1, Math.max(0, tension))) / 2
  const samples = Math.max(2, Math.round(samplesPerSegment))
  return ring.flatMap((p1, k) => {
    const p0 = ring.at(k - 1)!
    const p2 = ring[(k + 1) % ring.length]!
    const p3 = ring[(k + 2) % ring.length]!
    return Array.from({ length: samples }, (_, j): Point => {
      const u = j / samples
      const u2 = u * u
      const u3 = u2 * u
      const at = (axis: 0 | 1) =>
        (2 * u3 - 3 * u2 + 1) * p1[axis] +
        (u3 - 2 * u2 + u) * (p2[axis] - p0[axis]) * reach +
        (3 * u2 - 2 * u3) * p2[axis] +
        (u3 - u2) * (p3[axis] - p1[axis]) * reach
      return [at(0), at(1)]
    })
  })
}

/** Entry n of the controls shapes the segment after point n; without one it is straight. */
export function curvePathData(
  points: readonly Point[],
  controls: readonly (readonly Point[] | null | undefined)[],
  closed = true,
): string {
  const [first, ...others] = points
  if (!first) return ''
  const segment = (index: number, end: Point) => {
    const [c1, c2] = controls[index] ?? []
    if (!c1) return `L ${written(end)}`
    return c2
      ? `C ${written(c1)} ${written(c2)} ${written(end)}`
      : `Q ${written(c1)} ${written(end)}`
  }
  const parts = [`M ${written(first)}`, ...others.map((point, index) => segment(index, point))]
  if (closed && points.length > 2) {
    const last = points.length - 1
    if (controls[last]?.length) parts.push(segment(last, first))
    parts.push('Z')
  }
  return parts.join(' ')
}

export type PathSmoothing = { enabled?: boolean; tension?: number; segments?: number }

export function ringPathData(
  points: readonly Point[],
  smoothing?: PathSmoothing | null,
  closed = true,
): string {
  const drawn = smoothing?.enabled
    ? densifyClosedRing(points, smoothing.tension, smoothing.segments)
    : points
  if (drawn.length === 0) return ''
  return `M ${drawn.map(written).join(' L ')}${closed ? ' Z' : ''}`
}
