/** Makes the coarser drawings of a model that the game shows further away. */
import type { MeshoptSimplifier } from 'meshoptimizer'
import { customAssetLimits } from '../../../course/sources/map/custom-assets'
import { countTriangles, joinParts, type Level, type MeshPart, pickCorners } from './mesh-part'

type Simplifier = typeof MeshoptSimplifier

const { lodRatio, lodsRequiredOverTriangles, maxLod0Triangles, maxLods, minLodsOverThreshold } =
  customAssetLimits

/** Smaller drawings are no quicker to draw. */
const leastTriangles = 500

/** Levels that the file brings along are kept as far as they are coarse enough. */
export function makeLevels(given: Level[], simplifier: Simplifier) {
  const notes: string[] = []
  let finest = given[0]!
  const triangles = countTriangles(finest)
  if (triangles > maxLod0Triangles) {
    finest = simplified(finest, maxLod0Triangles, simplifier)
    const [before, after] = [triangles, countTriangles(finest)].map(count =>
      count.toLocaleString('en-US'),
    )
    notes.push(`It had ${before} triangles, and was reduced to ${after}.`)
  }

  const levels = [finest]
  const needed = countTriangles(finest) > lodsRequiredOverTriangles ? minLodsOverThreshold + 1 : 1
  while (levels.length < maxLods) {
    const limit = Math.floor(countTriangles(levels.at(-1)!) * lodRatio)
    const own = given[levels.length]
    if (own && countTriangles(own) <= limit) {
      levels.push(own)
      continue
    }
    if (own) notes.push(`LOD${levels.length} of the file is not coarse enough, and was made anew.`)
    // A maker who drew levels by hand wants no more than those, if they are enough.
    const isComplete = given.length > 1 && levels.length >= Math.max(given.length, needed)
    if (limit < leastTriangles || isComplete) break
    const next = simplified(finest, limit, simplifier)
    if (next.length === 0) break
    levels.push(next)
  }
  return { levels, notes }
}

/**
 * All parts at once, since parts made coarser by themselves would come apart at their seams.
 * Each way gives up more of the shape than the one before; loose leaves need the last ones.
 */
function simplified(level: Level, most: number, simplifier: Simplifier): Level {
  const whole = joinParts(level)
  const { positions, indices } = whole
  const attributes = new Float32Array((positions.length / 3) * 5)
  for (let corner = 0; corner < positions.length / 3; corner++) {
    attributes.set(whole.normals.subarray(corner * 3, corner * 3 + 3), corner * 5)
    const uvs = whole.uvs[0]
    if (uvs) attributes.set(uvs.subarray(corner * 2, corner * 2 + 2), corner * 5 + 3)
  }
  const weights = [0.5, 0.5, 0.5, 0.5, 0.5]
  const target = most * 3
  const withFlags = (flags: ('Permissive' | 'Prune')[]) =>
    simplifier.simplifyWithAttributes(
      indices,
      positions,
      3,
      attributes,
      5,
      weights,
      null,
      target,
      1,
      flags,
    )[0]
  const ways = [
    () => withFlags([]),
    () => withFlags(['Permissive', 'Prune']),
    () => simplifier.simplifySloppy(indices, positions, 3, null, target, 1)[0],
  ]
  for (const way of ways) {
    const kept = way()
    if (kept.length > 0 && kept.length <= target) return splitAgain(whole, level, kept)
  }
  return []
}

/** Sorts the triangles back into the parts that their corners came from. */
function splitAgain(whole: MeshPart, parts: Level, triangles: Uint32Array): Level {
  const partOf = new Uint16Array(whole.positions.length / 3)
  let start = 0
  for (const [index, { positions }] of parts.entries()) {
    partOf.fill(index, start, (start += positions.length / 3))
  }
  const sorted: number[][] = parts.map(() => [])
  for (let at = 0; at < triangles.length; at += 3) {
    const corners = [triangles[at]!, triangles[at + 1]!, triangles[at + 2]!]
    const [a, b, c] = corners.map(corner => partOf[corner]!) as [number, number, number]
    // At a seam a corner may have gone over to the neighbour; the other two decide.
    sorted[b === c ? b : a]!.push(...corners)
  }
  return parts.flatMap((part, index) => {
    const own = sorted[index]!
    if (own.length === 0) return []
    const picked = pickCorners(whole, Uint32Array.from(own))
    const { material, uvs, colors } = part
    return {
      ...picked,
      material,
      uvs: picked.uvs.slice(0, uvs.length),
      colors: colors && picked.colors,
    }
  })
}
