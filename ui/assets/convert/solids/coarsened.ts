/*
 * Numbers the corner points, lets meshoptimizer drop triangles and looks the kept numbers up
 * again, so the result holds the very same point objects.
 */
import type { MeshoptSimplifier } from 'meshoptimizer'
import type { Point } from './convex-hull'
import type { Triangle } from './surface'

/** The surface with few enough triangles, as far as that keeps it in one piece. */
export function coarsened(
  triangles: Triangle[],
  most: number,
  simplifier: typeof MeshoptSimplifier,
): Triangle[] {
  const points = [...new Set(triangles.flatMap(({ corners }) => corners))]
  const places = new Map(points.map((point, place) => [point, place]))
  const indices = Uint32Array.from(
    triangles.flatMap(({ corners }) => corners.map(point => places.get(point)!)),
  )
  const positions = Float32Array.from(points.flat())
  // The target counts indices, so 100 triangles ask for 300. Simplifying may stop before reaching
  // it, so the result can hold more than `most`.
  const [kept] = simplifier.simplify(indices, positions, 3, most * 3, 1)
  return Array.from({ length: kept.length / 3 }, (_, triangle) => {
    const corner = (at: number): Point => points[kept[triangle * 3 + at]!]!
    return { corners: [corner(0), corner(1), corner(2)] }
  })
}
