/** Makes the convex solids that the ball meets, for each surface that it plays as. */

import {
  type CollisionMaterial,
  type CollisionSurface,
  collisionSurfaceOf,
  customAssetLimits,
} from '../../../course/sources/map/custom-assets'
import type { HullExtras } from '../../../server/asset-extras'
import type { ConverterPorts } from './converter-ports'
import { boundsOf, countTriangles, joinParts, type Level } from './mesh-part'
import { reuseOrMake } from './reuse-or-make'
import type { GivenHull } from './solid-model'
import { coarsened } from './solids/coarsened'
import { convexHull, type Point } from './solids/convex-hull'
import { convexPieces } from './solids/convex-pieces'
import { joinSolids } from './solids/join-solids'
import { surfaceOf, type Triangle } from './solids/surface'

const { maxHulls, maxHullPoints } = customAssetLimits

/**
 * A finer level is passed over for the first one within this count. If none qualifies, the finest
 * is used whatever its size.
 */
const enoughTriangles = 30_000

/**
 * Picks one level, joins its parts by surface, cuts each joined mesh into convex pieces and has
 * the pieces of all surfaces joined together. There must be at least one level. If every material
 * of the first says `none`, the result is empty.
 */
export async function makeHulls(
  levels: Level[],
  surfaceOfMaterial: (material: number) => CollisionMaterial,
  ports: ConverterPorts,
): Promise<HullExtras[]> {
  const surfacesOf = (level: Level) =>
    [...new Set(level.map(({ material }) => surfaceOfMaterial(material)))].filter(
      one => one !== 'none',
    )
  const surfaces = surfacesOf(levels[0]!)
  if (surfaces.length === 0) return []
  // A ball feels no difference, as long as nothing is missing.
  const level =
    levels.find(
      one => countTriangles(one) <= enoughTriangles && surfacesOf(one).length === surfaces.length,
    ) ?? levels[0]!
  // Keeps the order of `surfaces`: the place in this list is the `kind` that leads a solid back to
  // its surface.
  const meshes = surfaces.map(surface =>
    joinParts(level.filter(({ material }) => surfaceOfMaterial(material) === surface)),
  )
  const simplifier = await ports.simplifier()
  const coarsen = (triangles: Triangle[], most: number) => coarsened(triangles, most, simplifier)
  const solids = await reuseOrMake(
    ports,
    bytesOf(joinParts(meshes).positions),
    `hulls ${meshes.map(({ indices }) => indices.length)}`,
    () => {
      const { min, max } = boundsOf(meshes)
      // Measured over all meshes, so that every surface has the same floor. A model 2 high gets it
      // 0.1 above its lowest point; one 0.3 high would get 0.015, so 0.02 holds.
      const floor = min[1]! + Math.max(0.02, (max[1]! - min[1]!) * 0.05)
      const pieces = meshes.flatMap(({ positions, indices }, kind) =>
        convexPieces(surfaceOf(positions, indices), floor, coarsen).map(solid => ({
          kind,
          solid,
        })),
      )
      // One call for all surfaces, since the limit counts the solids of the whole model.
      return joinSolids(pieces, maxHulls, maxHullPoints)
    },
  )
  // Solids carry only the number of their surface; its type is filled in here, after they were
  // made or reused.
  return solids.map(({ kind, solid }) => hull(surfaces[kind]!, solid.corners))
}

/** The solids that the file brings along, with few enough corners. */
export function keepHulls(given: GivenHull[], assetSurface: CollisionSurface) {
  const hulls = given.slice(0, maxHulls).flatMap(({ surfaceType, positions }) => {
    const corners = distinctPoints(positions)
    // Fewer than four distinct points cannot enclose any space.
    if (corners.length < 4) return []
    return hull(
      collisionSurfaceOf(surfaceType) ?? assetSurface,
      corners.length > maxHullPoints ? convexHull(corners, maxHullPoints).corners : corners,
    )
  })
  const notes =
    given.length > maxHulls
      ? [`Of its ${given.length} collision solids the first ${maxHulls} are kept.`]
      : []
  return { hulls, notes }
}

function distinctPoints(positions: Float32Array): Point[] {
  const points = new Map<string, Point>()
  // Points are alike when their written numbers are, so -0 and 0 fall together. A point with NaN
  // or an infinite number is left out whole.
  for (let at = 0; at < positions.length; at += 3) {
    const point = Array.from(positions.subarray(at, at + 3)) as unknown as Point
    if (point.every(Number.isFinite)) points.set(point.join(), point)
  }
  return [...points.values()]
}

/** Points to a tenth of a millimetre, which keeps the file short. */
const hull = (surfaceType: CollisionSurface, corners: Point[]): HullExtras => ({
  surfaceType,
  points: corners.flat().map(value => Math.round(value * 10_000) / 10_000),
})

/**
 * A view of the same memory, not a copy. Offset and length matter when the array is only a stretch
 * of a larger buffer.
 */
const bytesOf = ({ buffer, byteOffset, byteLength }: Float32Array) =>
  new Uint8Array(buffer, byteOffset, byteLength)
