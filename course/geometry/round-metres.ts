import type { Point } from './point'

/** Whole centimetres, as written-out places and heights have them. */
export function roundMetres(metres: number): number {
  return Math.round(metres * 100) / 100
}

export function roundPoint([x, y]: Readonly<Point>): Point {
  return [roundMetres(x), roundMetres(y)]
}
