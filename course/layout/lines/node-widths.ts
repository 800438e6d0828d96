import type { Line, Point } from '../../geometry/point'

/** The full widths in metres that a node of a waterway may be given. */
export const nodeWidthRange = { min: 0.5, max: 300 } as const

/** Brings what was set per node along when the line's nodes change; none when nothing is left. */
export function carryNodeValues<Value>(
  oldPoints: Line,
  newPoints: Line,
  oldValues: readonly (Value | null)[],
): (Value | null)[] | undefined {
  const carried =
    oldPoints.length === newPoints.length
      ? newPoints.map((_, index) => oldValues[index] ?? null)
      : valuesByPlace(oldPoints, newPoints, oldValues)
  return carried.some(value => value !== null) ? carried : undefined
}

function valuesByPlace<Value>(
  oldPoints: Line,
  newPoints: Line,
  oldValues: readonly (Value | null)[],
): (Value | null)[] {
  const placeOf = ([x, y]: Point) => `${x.toFixed(2)},${y.toFixed(2)}`
  // A ring may end where it began, and the first of two nodes at one place has the value.
  const values = new Map(
    oldPoints
      .map((point, index) => [placeOf(point), oldValues[index] ?? null] as const)
      .toReversed(),
  )
  return newPoints.map(point => values.get(placeOf(point)) ?? null)
}
