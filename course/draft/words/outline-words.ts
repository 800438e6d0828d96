/** Tells in words how an outline was moved or reshaped, in canvas metres. */

import { countNoun } from '../../basics/word-forms'
import { pointSegmentDistance, ringBounds } from '../../geometry/canvas-geometry'
import type { Point } from '../../geometry/point'
import { simplifyLine, simplifyRing } from '../../geometry/simplify-line'
import { outlineShape } from '../../layout/areas/outline-shape'
import { runsBetween } from '../../layout/shared-edges'

type Points = readonly Readonly<Point>[]

const directions = [
  'east',
  'north-east',
  'north',
  'north-west',
  'west',
  'south-west',
  'south',
  'south-east',
] as const

/** Metres within which points of a moved outline count as the same. */
const moveTolerance = 0.05
const nodeTolerance = 0.01
/** How far a node that was taken out may have lain off the outline that remains. */
const edgeTolerance = 0.51
/** How far the map's drawing of an outline may lie off it. */
const drawnTolerance = 0.5

export function compassDirection(east: number, down: number): string {
  const eighths = Math.round((Math.atan2(-down, east) * 4) / Math.PI)
  return directions[(eighths + 8) % 8]!
}

function nearPoint(
  [x1, y1]: Readonly<Point>,
  [x2, y2]: Readonly<Point>,
  tolerance: number,
): boolean {
  return Math.abs(x1 - x2) <= tolerance && Math.abs(y1 - y2) <= tolerance
}

export function shiftWords(east: number, down: number): string {
  const distance = Math.round(Math.hypot(east, down) * 10) / 10
  return `Moved ${distance} m ${compassDirection(east, down)}`
}

const shifted = ([x, y]: Readonly<Point>, [east, down]: Point): Point => [x + east, y + down]

const between = (from: Readonly<Point>, to: Readonly<Point>): Point => [
  to[0] - from[0],
  to[1] - from[1],
]

/** The shift that carries an outline onto one with fewer nodes, if any does. */
export function outlineShift(before: Points, after: Points): Point | null {
  const first = after[0]
  if (!first || after.length < 2 || after.length >= before.length) return null
  const closed = after.length >= 3 ? [...after, first] : after
  const oldBox = ringBounds(before)
  const newBox = ringBounds(after)
  // Outlines have thousands of nodes, and nearly every shift is ruled out by the boxes alone.
  const staysInBox = ([east, down]: Point) =>
    oldBox.minX + east >= newBox.minX - edgeTolerance &&
    oldBox.maxX + east <= newBox.maxX + edgeTolerance &&
    oldBox.minY + down >= newBox.minY - edgeTolerance &&
    oldBox.maxY + down <= newBox.maxY + edgeTolerance
  for (const [start, origin] of before.entries()) {
    const shift = between(origin, first)
    if (Math.hypot(...shift) <= moveTolerance || !staysInBox(shift)) continue
    const moved = before.map(point => shifted(point, shift))
    if (passesInOrder(moved, start, after) && moved.every(point => liesOn(closed, point))) {
      return shift
    }
  }
  return null
}

/** Whether a walk round the moved outline meets all the new nodes, one after the other. */
function passesInOrder(moved: Points, start: number, after: Points): boolean {
  let index = start
  return after.every(node => {
    for (let tries = 0; tries < moved.length; tries++) {
      if (nearPoint(moved[index]!, node, moveTolerance)) return true
      index = (index + 1) % moved.length
    }
    return false
  })
}

function liesOn(line: Points, point: Point): boolean {
  return line.some((end, index) => {
    const start = line[index - 1]
    return start && pointSegmentDistance(point, [...start], [...end]) <= edgeTolerance
  })
}

/** The whole way, where all nodes went along. */
function wholeShift(before: Points, after: Points): Point | null {
  const [oldFirst] = before
  const [newFirst] = after
  if (!oldFirst || !newFirst || before.length !== after.length) return outlineShift(before, after)
  const shift = between(oldFirst, newFirst)
  const follows = (point: Readonly<Point>, index: number) =>
    nearPoint(shifted(point, shift), after[index]!, moveTolerance)
  return Math.hypot(...shift) > moveTolerance && before.every(follows) ? shift : null
}

function missingFrom(others: Points) {
  // Most nodes stay exactly where they were, and need no search.
  const places = new Set(others.map(String))
  return (point: Readonly<Point>) =>
    !places.has(String(point)) && !others.some(other => nearPoint(point, other, nodeTolerance))
}

/** Edits begin with the outline as the map draws it: with fewer nodes, or with a tee's rounded corners. */
function asDrawn(before: Points, after: Points): Points[] {
  const ring = before.map(([x, y]): Point => [x, y])
  const isGone = missingFrom(after)
  const kept = [...ring.keys()].filter(node => !isGone(ring[node]!))
  const thinned =
    kept.length > 0
      ? runsBetween(ring, kept).flatMap(run => simplifyLine(run, drawnTolerance).slice(0, -1))
      : simplifyRing(ring, drawnTolerance)
  const tee = outlineShape(ring, drawnTolerance)
  return tee ? [thinned, tee.points] : [thinned]
}

/** The first node of a ring may stand again at its end. */
const countPlaces = (points: Points) => new Set(points.map(String)).size

const countChanged = (before: Points, after: Points) => ({
  gone: countPlaces(before.filter(missingFrom(after))),
  fresh: countPlaces(after.filter(missingFrom(before))),
})

/** A node that was moved is gone from one place and new in another. */
const countEdits = ({ gone, fresh }: ReturnType<typeof countChanged>) => Math.max(gone, fresh)

export function reshapeWords(before: Points | null | undefined, after: Points): string {
  if (!before) return 'Reshaped'
  const drawn = asDrawn(before, after)
  for (const old of [before, ...drawn]) {
    const shift = wholeShift(old, after)
    if (shift) return shiftWords(...shift)
  }
  const stored = countChanged(before, after)
  const all = stored.gone + stored.fresh > 1 ? drawn.map(old => countChanged(old, after)) : []
  // Whichever it was, a player changes little at a time.
  const { gone, fresh } = all.reduce(
    (least, one) => (countEdits(one) < countEdits(least) ? one : least),
    stored,
  )
  // Turned or resized: the map drew it with a number of nodes of its own.
  if (fresh === countPlaces(after)) return `Reshaped: ${countNoun(fresh, 'node')} moved`
  // The map also draws nodes that an outline could do without, as a neighbour has them.
  const [isNew, outline] = [missingFrom(before), [...before, before[0]!]]
  const dragged = after.filter(node => isNew(node) && !liesOn(outline, [...node])).length
  const moved = Math.min(fresh, Math.max(gone, Math.min(stored.gone, dragged)))
  const counts = [
    { count: moved, done: 'moved' },
    { count: fresh - moved, done: 'added' },
    { count: gone - moved, done: 'removed' },
  ].filter(({ count }) => count > 0)
  if (counts.length === 0) return 'Reshaped: its curves'
  const parts = counts.map(
    ({ count, done }, index) => `${index === 0 ? countNoun(count, 'node') : count} ${done}`,
  )
  return `Reshaped: ${parts.join(', ')}`
}
