/** Whether places and lines meet a ring. */
import { boxesMeet, grownBox, isInBox, ringBounds } from './canvas-geometry'
import { outlineDistance } from './outline-distance'
import type { Point, Ring } from './point'
import { pointInRing } from './point-in-ring'

export const toPoint = ({ x, y }: { x: number; y: number }): Point => [x, y]

/** Whether a place lies in the ring, or within reach of its outline. */
export function insideOrNear(ring: Ring) {
  const box = ringBounds(ring)
  return (point: Point, reach = 0) =>
    isInBox(point, grownBox(box, reach)) &&
    (pointInRing(point, ring) || (reach > 0 && outlineDistance(ring)(point) <= reach))
}

const sampleStep = 5

/** Whether a line runs through the ring. */
export function passesThrough(ring: Ring) {
  const box = ringBounds(ring)
  return (line: readonly Point[]) =>
    line.some((to, index) => {
      const from = line[index - 1] ?? to
      if (!boxesMeet(ringBounds([from, to]), box)) return false
      const steps = Math.ceil(Math.hypot(to[0] - from[0], to[1] - from[1]) / sampleStep)
      for (let step = 1; step < steps; step++) {
        const along = step / steps
        const x = from[0] + (to[0] - from[0]) * along
        const y = from[1] + (to[1] - from[1]) * along
        if (pointInRing([x, y], ring)) return true
      }
      return pointInRing(to, ring)
    })
}
