/**
 * Places a green's four tournament pins: spread over its depth, apart from each other,
 * off its edge and on ground flat enough to putt. The same green always gets the same pins.
 */

import { ringCentroid, ringSignedArea } from '../../geometry/canvas-geometry'
import type { Point, Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { distanceToRing } from '../../geometry/pole-of-inaccessibility'
import { longestChordMidpoint, rayToEdge } from '../../geometry/ring-crossings'
import { seededRandom } from '../../geometry/seeded-random'
import type { PinDay, PinPosition } from '../../sources/golf/hole-element-move'
import type { CanvasHeightmap } from '../../sources/terrain/canvas-heightmap'
import type { Pin } from '../layout-document'
import type { HoleGeometry } from './vector-course'

const pinDays: PinDay[] = ['thursday', 'friday', 'saturday', 'sunday']
const slotPositions: PinPosition[] = ['back', 'middle', 'front', 'middle']
const candidatesPerPin = 24
const flatSpotCandidates = 96
const steepestDegrees = 3
export const pinSlopeStepM = 0.9
const edgeMarginM = 4
const middleBand = 0.06

export function placePins(
  hole: number,
  geometry: HoleGeometry,
  warnings: string[],
  heightmap?: Pick<CanvasHeightmap, 'slopeDegrees'>,
): Pin[] {
  const green = geometry.greenPoly
  if (green.length < 3) {
    warnings.push(`hole ${hole}: no green polygon — pins skipped`)
    return []
  }
  const forward = approachOf(geometry)
  const anchor = anchorOf(green, geometry.greenCenter, forward)
  const positionAt = pinPositionOf(green, forward)
  const spacing = Math.max(1, Math.min(6, Math.sqrt(Math.abs(ringSignedArea(green)) / Math.PI) / 2))

  // Every draw below comes in a fixed order: another one would move the pins of all courses.
  const draw = seededRandom(pinSeed(hole, green))
  const days = [...pinDays]
  for (let last = days.length - 1; last > 0; last--) {
    const other = Math.floor(draw() * (last + 1))
    ;[days[last], days[other]] = [days[other]!, days[last]!]
  }
  const rotation = (draw() - 0.5) * radians(20)

  const candidateAt = (angle: number, target: PinPosition): Point => {
    const turned = angle + (draw() - 0.5) * radians(45)
    const depth = Math.max(Math.abs(Math.cos(turned)), 1e-6)
    let low = 0.25
    let high = 0.85
    if (target === 'middle') high = Math.min(high, (1 / 3 - middleBand) / depth)
    else low = Math.max(low, (1 / 3 + middleBand) / depth)
    low = Math.min(low, high)
    const fraction = low + draw() * (high - low)
    const direction: Point = [
      forward[0] * Math.cos(turned) - forward[1] * Math.sin(turned),
      forward[1] * Math.cos(turned) + forward[0] * Math.sin(turned),
    ]
    const reach = rayToEdge(anchor, direction, green)
    if (!Number.isFinite(reach) || reach < 0.001) return anchor
    const distance = Math.min(reach * fraction, Math.max(0, reach - edgeMarginM))
    return [anchor[0] + direction[0] * distance, anchor[1] + direction[1] * distance]
  }

  const placed: Point[] = []
  const isInside = (point: Point) => pointInRing(point, green)
  const slopeAt = ([x, y]: Point) => heightmap?.slopeDegrees(x, y, pinSlopeStepM) ?? 0
  const tooClose = ([x, y]: Point) =>
    Math.max(0, ...placed.map(pin => spacing - Math.hypot(pin[0] - x, pin[1] - y)))
  const nearEdge = (point: Point) => Math.max(0, edgeMarginM - distanceToRing(point, green))

  const bestCandidate = (angle: number, target: PinPosition): Point => {
    let best = anchor
    let least = Number.POSITIVE_INFINITY
    for (let count = 0; count < candidatesPerPin && least > 0; count++) {
      const point = candidateAt(angle, target)
      const score =
        (isInside(point) ? 0 : 1000) +
        4 * Math.max(0, slopeAt(point) - steepestDegrees) +
        tooClose(point) +
        nearEdge(point) +
        (positionAt(point) === target ? 0 : 2)
      if (score >= least) continue
      best = point
      least = score
    }
    return best
  }

  const flatSpot = () => {
    let best: Point | undefined
    let least = Number.POSITIVE_INFINITY
    let flattest: Point | undefined
    let leastSlope = Number.POSITIVE_INFINITY
    for (let count = 0; count < flatSpotCandidates && least > 0; count++) {
      const angle = draw() * radians(360)
      const target = slotPositions[Math.floor(draw() * slotPositions.length)]!
      const point = candidateAt(angle, target)
      if (!isInside(point)) continue
      const slope = slopeAt(point)
      if (slope < leastSlope) {
        flattest = point
        leastSlope = slope
      }
      if (slope > steepestDegrees) continue
      const score = tooClose(point) + nearEdge(point)
      if (score >= least) continue
      best = point
      least = score
    }
    return { best, flattest }
  }

  const counts = { outside: 0, steep: 0, close: 0, edge: 0 }
  const pins = slotPositions.map((target, slot): Pin => {
    let point = bestCandidate(rotation + slot * radians(90), target)
    if (slopeAt(point) > steepestDegrees) {
      const { best, flattest } = flatSpot()
      if (!best && flattest) counts.steep++
      point = best ?? flattest ?? point
    }
    if (!isInside(point)) counts.outside++
    else if (nearEdge(point) > edgeMarginM / 2) counts.edge++
    if (tooClose(point) > 0) counts.close++
    placed.push(point)
    const pinDay = days[slot]!
    return {
      id: `pin-${hole}-${pinDay}`,
      type: 'pin',
      x: point[0],
      y: point[1],
      pinDay,
      pinPosition: positionAt(point),
    }
  })

  const warn = (count: number, text: string) => {
    if (count > 0) warnings.push(`hole ${hole}: ${count} ${text}`)
  }
  warn(
    counts.outside,
    'pin(s) could not be placed inside the green (unusual green shape) — move them by hand',
  )
  warn(counts.steep, 'pin day(s) on the flattest spot found — nothing on this green reads under 3°')
  warn(
    counts.close,
    `pin(s) closer than ${spacing.toFixed(1)} m to another (green too small to spread)`,
  )
  warn(
    counts.edge,
    `pin(s) within ${(edgeMarginM / 2).toFixed(1)} m of the green edge (narrow green)`,
  )
  const missing = (['front', 'back'] as const).filter(
    position => !pins.some(pin => pin.pinPosition === position),
  )
  if (missing.length > 0) {
    warnings.push(
      `hole ${hole}: no ${missing.join(' or ')} pin fit this green — labels reflect where pins truly sit`,
    )
  }
  return pins
}

function radians(degrees: number): number {
  return (degrees * Math.PI) / 180
}

/** The direction in which the green is played to, from its front to its back. */
function approachOf({ centralPath, teesBackToFwd, greenCenter }: HoleGeometry): Point {
  const from = centralPath.length >= 2 ? centralPath.at(-2) : teesBackToFwd[0]
  if (!from) return [0, 1]
  const dx = greenCenter[0] - from[0]
  const dy = greenCenter[1] - from[1]
  const length = Math.hypot(dx, dy)
  return length < 1e-6 ? [0, 1] : [dx / length, dy / length]
}

/** A point inside the green from which pins are laid out; greens can be bent. */
function anchorOf(green: Ring, greenCenter: Point, forward: Point): Point {
  if (pointInRing(greenCenter, green)) return greenCenter
  const centroid = areaCentroid(green)
  if (pointInRing(centroid, green)) return centroid
  return (
    longestChordMidpoint(green, centroid, forward) ??
    longestChordMidpoint(green, centroid, [-forward[1], forward[0]]) ??
    centroid
  )
}

function areaCentroid(ring: Ring): Point {
  const doubled = 2 * ringSignedArea(ring)
  if (Math.abs(doubled) < 1e-9) return ringCentroid(ring)
  let x = 0
  let y = 0
  for (const [index, [ax, ay]] of ring.entries()) {
    const [bx, by] = ring[(index + 1) % ring.length]!
    const cross = ax * by - bx * ay
    x += (ax + bx) * cross
    y += (ay + by) * cross
  }
  return [x / (3 * doubled), y / (3 * doubled)]
}

function pinPositionOf(green: Ring, [dx, dy]: Point): (point: Point) => PinPosition {
  const depths = green.map(([x, y]) => x * dx + y * dy)
  const front = Math.min(...depths)
  const span = Math.max(...depths) - front
  return ([x, y]) => {
    const fraction = span < 1e-6 ? 0.5 : (x * dx + y * dy - front) / span
    if (fraction < 1 / 3) return 'front'
    return fraction > 2 / 3 ? 'back' : 'middle'
  }
}

function pinSeed(hole: number, green: Ring): number {
  const prime = 16777619
  let seed = 2166136261 ^ Math.imul(hole, prime)
  for (const coordinate of green.flat()) {
    seed = Math.imul(seed ^ Math.round(coordinate * 100), prime)
  }
  return seed >>> 0
}
