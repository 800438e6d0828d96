import type { Point } from '../../../course/geometry/point'

/** [a, b, c, d, e, f]: x' = a x + c y + e, y' = b x + d y + f. */
export type SvgMatrix = readonly [number, number, number, number, number, number]

export const identity: SvgMatrix = [1, 0, 0, 1, 0, 0]

/** The second is applied first. */
export const composed = (m: SvgMatrix, n: SvgMatrix): SvgMatrix => [
  m[0] * n[0] + m[2] * n[1],
  m[1] * n[0] + m[3] * n[1],
  m[0] * n[2] + m[2] * n[3],
  m[1] * n[2] + m[3] * n[3],
  m[0] * n[4] + m[2] * n[5] + m[4],
  m[1] * n[4] + m[3] * n[5] + m[5],
]

export const transformed = ([a, b, c, d, e, f]: SvgMatrix, [x, y]: Point): Point => [
  a * x + c * y + e,
  b * x + d * y + f,
]

const translation = (x: number, y: number): SvgMatrix => [1, 0, 0, 1, x, y]

function matrixOf(name: string, values: readonly number[]): SvgMatrix | null {
  const [first = 0, second, third = 0] = values
  const radians = (first * Math.PI) / 180
  switch (name) {
    case 'matrix':
      return values.length === 6 ? (values as unknown as SvgMatrix) : null
    case 'translate':
      return translation(first, second ?? 0)
    case 'scale': {
      const scale = values[0] ?? 1
      return [scale, 0, 0, second ?? scale, 0, 0]
    }
    case 'rotate': {
      const [cos, sin] = [Math.cos(radians), Math.sin(radians)]
      const turn: SvgMatrix = [cos, sin, -sin, cos, 0, 0]
      const x = second ?? 0
      return composed(composed(translation(x, third), turn), translation(-x, -third))
    }
    case 'skewX':
      return [1, 0, Math.tan(radians), 1, 0, 0]
    case 'skewY':
      return [1, Math.tan(radians), 0, 1, 0, 0]
    default:
      return null
  }
}

/** The whole of a transform attribute; what is not understood is skipped. */
export function parseSvgTransform(text: string): SvgMatrix {
  let result = identity
  for (const [, name, list] of text.matchAll(/([a-z]+)\s*\(([^)]*)\)/gi)) {
    const numbers = list!.match(/[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?/gi) ?? []
    const matrix = matrixOf(name!, numbers.map(Number))
    if (matrix?.every(Number.isFinite)) result = composed(result, matrix)
  }
  return result
}
