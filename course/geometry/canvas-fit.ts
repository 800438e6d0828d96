/** The affine map between longitude and latitude and the metres of a course's canvas. */
import { longitudeNear } from './date-line'
import type { Point, Projector } from './point'

export type CanvasFit = {
  origin: { lon: number; lat: number }
  /** x = a·dLon + b·dLat + c and y = d·dLon + e·dLat + f, in degrees from the origin. */
  coefficients: [a: number, b: number, c: number, d: number, e: number, f: number]
}

const steps = 4
const smallestPivot = 1e-12

/** The least-squares fit of a projection over a box of so many degrees around the origin. */
export function fitCanvas(
  project: Projector,
  origin: CanvasFit['origin'],
  span: { lon: number; lat: number },
): CanvasFit {
  const normal = [0, 1, 2].map(() => [0, 0, 0])
  const [sumX, sumY] = [
    [0, 0, 0],
    [0, 0, 0],
  ]
  for (let i = 0; i <= steps; i++) {
    for (let j = 0; j <= steps; j++) {
      const sample = [(i / steps - 0.5) * span.lon, (j / steps - 0.5) * span.lat, 1]
      const [x, y] = project(origin.lon + sample[0]!, origin.lat + sample[1]!)
      for (const [row, value] of sample.entries()) {
        for (const [column, other] of sample.entries()) normal[row]![column]! += value * other
        sumX![row]! += value * x
        sumY![row]! += value * y
      }
    }
  }
  const [a, b, c] = solve(normal, sumX!)
  const [d, e, f] = solve(normal, sumY!)
  return { origin, coefficients: [a, b, c, d, e, f] }
}

export function applyCanvasFit({ origin, coefficients }: CanvasFit, lon: number, lat: number) {
  const [a, b, c, d, e, f] = coefficients
  const [dLon, dLat] = [longitudeNear(lon, origin.lon) - origin.lon, lat - origin.lat]
  return [a * dLon + b * dLat + c, d * dLon + e * dLat + f] as Point
}

export function invertCanvasFit({ origin, coefficients }: CanvasFit) {
  const [a, b, c, d, e, f] = coefficients
  const determinant = a * e - b * d
  if (Math.abs(determinant) < smallestPivot) throw new Error('canvas fit cannot be inverted')
  return (x: number, y: number) => {
    const [u, v] = [x - c, y - f]
    return {
      lon: origin.lon + (e * u - b * v) / determinant,
      lat: origin.lat + (a * v - d * u) / determinant,
    }
  }
}

export function canvasToLonLatOf(fit: CanvasFit): (x: number, y: number) => Point {
  const toLonLat = invertCanvasFit(fit)
  return (x, y) => {
    const { lon, lat } = toLonLat(x, y)
    return [lon, lat]
  }
}

/** Gauss-Jordan elimination, each time by the largest entry that is left. */
function solve(normal: number[][], right: number[]): [number, number, number] {
  const rows = normal.map((row, index) => [...row, right[index]!])
  for (let column = 0; column < 3; column++) {
    let pivot = column
    for (let row = column + 1; row < 3; row++) {
      if (Math.abs(rows[row]![column]!) > Math.abs(rows[pivot]![column]!)) pivot = row
    }
    ;[rows[column], rows[pivot]] = [rows[pivot]!, rows[column]!]
    const chosen = rows[column]!
    if (Math.abs(chosen[column]!) < smallestPivot) throw new Error('canvas fit is degenerate')
    for (const [index, row] of rows.entries()) {
      if (index === column) continue
      const factor = row[column]! / chosen[column]!
      for (let k = column; k < 4; k++) row[k]! -= factor * chosen[k]!
    }
  }
  return rows.map((row, index) => row[3]! / row[index]!) as [number, number, number]
}
