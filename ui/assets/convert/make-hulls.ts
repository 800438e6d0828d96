/** Makes the convex solids that the ball meets, for each surface that it plays as. */

import {
  type CollisionMaterial,
  type CollisionSurface,
  collisionSurfaceOf,
  customAssetLimits,
} from '../../../course/sources/map/custom-assets'
import type { HullExtras } from '../../../server/asset-extras'
import type { ConverterPorts, HullMaker } from './converter-ports'
import { countFilledCells } from './filled-space'
import { type Box, boundsOf, countTriangles, joinParts, type Level } from './mesh-part'
import { remembered } from './remembered'
import type { GivenHull } from './solid-model'

const { maxHulls, maxHullPoints } = customAssetLimits

type Shape = { positions: Float64Array; indices: Uint32Array }

const enoughTriangles = 30_000

/** A single hull that is filled so far stands for the shape well. */
const fullEnough = 0.85

export async function makeHulls(
  levels: Level[],
  surfaceOf: (material: number) => CollisionMaterial,
  ports: ConverterPorts,
): Promise<HullExtras[]> {
  const maker = await ports.hullMaker()
  const surfacesOf = (level: Level) =>
    [...new Set(level.map(({ material }) => surfaceOf(material)))].filter(one => one !== 'none')
  const surfaces = surfacesOf(levels[0]!)
  // A ball feels no difference, as long as nothing is missing.
  const level =
    levels.find(
      one => countTriangles(one) <= enoughTriangles && surfacesOf(one).length === surfaces.length,
    ) ?? levels[0]!
  const hulls: HullExtras[] = []
  for (const [index, surface] of surfaces.entries()) {
    const own = level.filter(({ material }) => surfaceOf(material) === surface)
    const share = Math.floor((maxHulls - hulls.length) / (surfaces.length - index))
    const { positions, indices } = joinParts(own)
    const solids = await remembered(
      ports,
      bytesOf(positions),
      `hulls ${share} ${indices.length}`,
      () =>
        solidsOf({ positions: Float64Array.from(positions), indices }, share, boundsOf(own), maker),
    )
    hulls.push(...solids.map(points => hull(surface, points)))
  }
  return hulls
}

/** The solids that the file brings along, with few enough corners. */
export async function keepHulls(
  given: GivenHull[],
  assetSurface: CollisionSurface,
  ports: ConverterPorts,
) {
  const maker = await ports.hullMaker()
  const hulls = given.slice(0, maxHulls).flatMap(({ surfaceType, positions, indices }) => {
    const corners = distinctPoints(positions)
    if (corners.length < 12) return []
    const [rounder] =
      corners.length > maxHullPoints * 3
        ? hullsOf({ positions: Float64Array.from(positions), indices }, 1, 100, maker)
        : []
    return hull(collisionSurfaceOf(surfaceType) ?? assetSurface, rounder?.positions ?? corners)
  })
  const notes =
    given.length > maxHulls
      ? [`Of its ${given.length} collision solids the first ${maxHulls} are kept.`]
      : []
  return { hulls, notes }
}

function distinctPoints(positions: Float32Array): number[] {
  const points = new Map<string, ArrayLike<number>>()
  for (let at = 0; at < positions.length; at += 3) {
    const point = positions.subarray(at, at + 3)
    points.set(point.join(), point)
  }
  return [...points.values()].flatMap(point => Array.from(point))
}

/** Points to a tenth of a millimetre, which keeps the file short. */
const hull = (surfaceType: CollisionSurface, points: ArrayLike<number>): HullExtras => ({
  surfaceType,
  points: Array.from(points, value => Math.round(value * 10_000) / 10_000),
})

const bytesOf = ({ buffer, byteOffset, byteLength }: Float32Array) =>
  new Uint8Array(buffer, byteOffset, byteLength)

function solidsOf(shape: Shape, most: number, box: Box, maker: HullMaker): Float64Array[] {
  let single: Shape | undefined
  try {
    ;[single] = hullsOf(shape, 1, 100, maker)
  } catch {
    // The maker gives up on shapes that are all but a line.
  }
  if (!single) return [cornersOf(box)]
  if (most <= 1 || fills(shape, single, box)) return [single.positions]
  const several = hullsOf(shape, most, 1, maker)
  return (several.length > 0 ? several : [single]).map(({ positions }) => positions)
}

const cornersOf = ({ min, max }: Box) =>
  Float64Array.from({ length: 24 }, (_, at) => {
    const [corner, axis] = [Math.floor(at / 3), at % 3]
    return ((corner >> axis) & 1 ? max : min)[axis]!
  })

function fills(shape: Shape, single: Shape, box: Box): boolean {
  return countFilledCells(shape, box) >= fullEnough * countFilledCells(single, box)
}

const hullsOf = (shape: Shape, most: number, minVolumePercentError: number, maker: HullMaker) =>
  maker.computeConvexHulls(shape, {
    maxHulls: most,
    minVolumePercentError,
    maxVerticesPerHull: maxHullPoints,
    // Finer ones take many times longer, and a ball feels no difference.
    voxelResolution: 20_000,
  })
