/** Triangles of one material, and what is done with their corners. */
import { type Matrix, mirrors, normalMatrix } from './matrix'

/**
 * The lists run side by side: corner n has its position and normal from 3n, its place in a picture
 * from 2n and its colour from 4n. Whoever drops or reorders corners must do it in all of them, and
 * in `indices` too.
 */
export type MeshPart = {
  /** Its place among the model's materials. */
  material: number
  /** Three numbers a corner. */
  positions: Float32Array
  normals: Float32Array
  /** Two numbers a corner, for each set that pictures are laid by. */
  uvs: Float32Array[]
  /** Four numbers a corner. */
  colors: Float32Array | null
  /**
   * Three a triangle, each the number of a corner and not of a value: corner 2 has its position at
   * 6 to 8. Their order decides which side is the front.
   */
  indices: Uint32Array
}

/** One drawing of the whole model. */
export type Level = MeshPart[]

export type Box = { min: number[]; max: number[] }

export const countTriangles = (level: Level) =>
  level.reduce((sum, { indices }) => sum + indices.length / 3, 0)

/**
 * Takes in every stored corner, even one that no triangle uses. Without corners `min` stays
 * Infinity and `max` stays -Infinity.
 */
export function boundsOf(level: Level): Box {
  const min = [Infinity, Infinity, Infinity]
  const max = [-Infinity, -Infinity, -Infinity]
  for (const { positions } of level) {
    for (let index = 0; index < positions.length; index++) {
      const axis = index % 3
      const value = positions[index]!
      if (value < min[axis]!) min[axis] = value
      if (value > max[axis]!) max[axis] = value
    }
  }
  return { min, max }
}

export function transformPoints(points: Float32Array, matrix: Matrix): Float32Array {
  const moved = new Float32Array(points.length)
  for (let at = 0; at < points.length; at += 3) {
    const [x, y, z] = [points[at]!, points[at + 1]!, points[at + 2]!]
    // The matrix lies column by column, so the row for one axis is found in steps of 4, with the
    // shift at 12 to 14. The bottom row is not read.
    for (let axis = 0; axis < 3; axis++) {
      moved[at + axis] =
        matrix[axis]! * x + matrix[4 + axis]! * y + matrix[8 + axis]! * z + matrix[12 + axis]!
    }
  }
  return moved
}

/**
 * Gives a new part and leaves the old one as it is, but shares the arrays that need no change,
 * such as `uvs` and `colors`. Normals are turned without the shift, as they are directions. Their
 * length changes on the way: scaling by 2 makes them 4 long, so they are brought back to one.
 */
export function transformPart(part: MeshPart, matrix: Matrix): MeshPart {
  const turn = normalMatrix(matrix)
  const { normals } = part
  const turned = new Float32Array(normals.length)
  for (let at = 0; at < normals.length; at += 3) {
    const [x, y, z] = [normals[at]!, normals[at + 1]!, normals[at + 2]!]
    for (let axis = 0; axis < 3; axis++) {
      turned[at + axis] = turn[axis]! * x + turn[3 + axis]! * y + turn[6 + axis]! * z
    }
  }
  return {
    ...part,
    positions: transformPoints(part.positions, matrix),
    normals: normalised(turned),
    indices: mirrors(matrix) ? flipped(part.indices) : part.indices,
  }
}

function flipped(indices: Uint32Array): Uint32Array {
  const turned = indices.slice()
  for (let at = 0; at < turned.length; at += 3) {
    // Read from the untouched list, since the line before has already overwritten one of the two.
    // Corners 0 1 2 become 0 2 1.
    turned[at + 1] = indices[at + 2]!
    turned[at + 2] = indices[at + 1]!
  }
  return turned
}

/** Each made one long, in place. */
export function normalised(directions: Float32Array): Float32Array {
  for (let at = 0; at < directions.length; at += 3) {
    const length = Math.hypot(directions[at]!, directions[at + 1]!, directions[at + 2]!)
    // A direction without length cannot be divided by it, and is made to point up instead.
    if (length > 0) for (let axis = 0; axis < 3; axis++) directions[at + axis]! /= length
    else directions[at + 1] = 1
  }
  return directions
}

/** The corners that are used, each once. */
export function weldPart(part: MeshPart): MeshPart {
  const { positions, normals, uvs, colors, indices } = part
  // Corners must agree in everything to be one. Two at the same place with different normals or
  // picture places stay apart, which keeps hard edges and picture seams.
  const firstOf = firstAlike([
    { values: positions, size: 3 },
    { values: normals, size: 3 },
    ...uvs.map(values => ({ values, size: 2 })),
    ...(colors ? [{ values: colors, size: 4 }] : []),
  ])
  return pickCorners(
    part,
    indices.map(corner => firstOf[corner]!),
  )
}

/** For each corner the first that has the same numbers in every field. */
export function firstAlike(fields: { values: Float32Array; size: number }[]): Uint32Array {
  // Whole words are quicker to compare, and equal numbers have equal ones once -0 is gone.
  const stored = fields.map(({ values, size }) => {
    // This writes into the arrays that were handed in. The sign of a zero goes; every other value
    // stays.
    for (let at = 0; at < values.length; at++) if (values[at] === 0) values[at] = 0
    return { words: new Uint32Array(values.buffer, values.byteOffset, values.length), size }
  })
  const isSame = (a: number, b: number) => {
    for (const { words, size } of stored) {
      for (let at = 0; at < size; at++) {
        if (words[a * size + at] !== words[b * size + at]) return false
      }
    }
    return true
  }
  // Only a start for the search: different corners may share a hash, and isSame has the last word.
  const hashOf = (corner: number) => {
    let hash = 0
    for (const { words, size } of stored) {
      for (let at = 0; at < size; at++) {
        hash = Math.imul(hash ^ words[corner * size + at]!, 0x9e3779b1)
        // Brings high bits down, because the mask keeps only the low ones.
        hash ^= hash >>> 15
      }
    }
    return hash >>> 0
  }

  // The first field sets the number of corners, so the others must have as many.
  const count = fields[0]!.values.length / fields[0]!.size
  // A power of two, so that the mask can stand in for a remainder, and over twice the corners, so
  // that the search meets a free place. For 4 corners, 10 is rounded up to 16 and the mask is 15.
  const mask = 2 ** Math.ceil(Math.log2(count * 2 + 2)) - 1
  // Open addressing; 0 is a free place.
  const table = new Uint32Array(mask + 1)
  const firstOf = new Uint32Array(count)
  for (let corner = 0; corner < count; corner++) {
    let place = hashOf(corner) & mask
    // Walks on past other corners until it meets the same one or a free place. As corners come in
    // rising order, the one found is the lowest of its kind.
    while (table[place] !== 0 && !isSame(table[place]! - 1, corner)) place = (place + 1) & mask
    if (table[place] === 0) table[place] = corner + 1
    firstOf[corner] = table[place]! - 1
  }
  return firstOf
}

/** The part with only the triangles given, and the corners that they use. */
export function pickCorners(part: MeshPart, triangles: Uint32Array): MeshPart {
  const total = part.positions.length / 3
  // 0 is a corner that is not used yet.
  const places = new Uint32Array(total)
  // No more corners can be used than there are, nor more than the triangles name.
  const corners = new Uint32Array(Math.min(total, triangles.length))
  let count = 0
  // Corners are numbered anew in the order of their first use: 7 4 7 becomes 0 1 0, and `corners`
  // begins with 7 and 4.
  const indices = triangles.map(corner => {
    if (places[corner] === 0) {
      corners[count] = corner
      places[corner] = ++count
    }
    return places[corner]! - 1
  })
  // Must run after the indices are made, as only then is `count` final.
  const pick = (values: Float32Array, size: number) => {
    const picked = new Float32Array(count * size)
    for (let place = 0; place < count; place++) {
      const from = corners[place]! * size
      for (let at = 0; at < size; at++) picked[place * size + at] = values[from + at]!
    }
    return picked
  }
  return {
    ...part,
    positions: pick(part.positions, 3),
    normals: pick(part.normals, 3),
    uvs: part.uvs.map(uvs => pick(uvs, 2)),
    colors: part.colors && pick(part.colors, 4),
    indices,
  }
}

/** Parts of one material as one. */
export function joinParts(parts: MeshPart[]): MeshPart {
  // Needs at least one part. A single one is handed back itself and not as a copy, so writing to
  // the result would change it.
  const [first] = parts as [MeshPart]
  if (parts.length === 1) return first
  // A part with fewer picture sets is filled up with zeros, and one without colours with ones, so
  // that every list still has an entry for each corner.
  const uvSets = Math.max(...parts.map(({ uvs }) => uvs.length))
  const hasColors = parts.some(({ colors }) => colors)
  const corners = (part: MeshPart) => part.positions.length / 3
  const indices = new Uint32Array(parts.reduce((sum, part) => sum + part.indices.length, 0))
  let start = 0
  let written = 0
  for (const part of parts) {
    // Each part counts its corners from 0. After a part with 4 corners, corner 0 of the next
    // becomes 4.
    for (const corner of part.indices) indices[written++] = corner + start
    start += corners(part)
  }
  return {
    material: first.material,
    positions: joined(parts.map(({ positions }) => positions)),
    normals: joined(parts.map(({ normals }) => normals)),
    uvs: Array.from({ length: uvSets }, (_, set) =>
      joined(parts.map(part => part.uvs[set] ?? new Float32Array(corners(part) * 2))),
    ),
    colors: hasColors
      ? joined(parts.map(part => part.colors ?? new Float32Array(corners(part) * 4).fill(1)))
      : null,
    indices,
  }
}

function joined(lists: Float32Array[]): Float32Array {
  const all = new Float32Array(lists.reduce((sum, list) => sum + list.length, 0))
  let start = 0
  for (const list of lists) {
    all.set(list, start)
    start += list.length
  }
  return all
}
