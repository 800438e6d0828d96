import { firstAlike } from './mesh-part'

/** Faces that meet at less than this look like one round surface; sharper edges stay. */
const creaseCosine = Math.cos((40 * Math.PI) / 180)

/**
 * Normals for a mesh without any: three for each triangle, since one place can have several
 * directions.
 */
export function smoothNormals(positions: Float32Array, indices: Uint32Array): Float32Array {
  const faces = faceNormals(positions, indices)
  const placeOf = firstAlike([{ values: positions, size: 3 }])
  // At each place a chain of the triangles that meet there; -1 ends it.
  const latest = new Int32Array(positions.length / 3).fill(-1)
  const before = new Int32Array(indices.length)
  for (const [index, corner] of indices.entries()) {
    const place = placeOf[corner]!
    before[index] = latest[place]!
    latest[place] = index
  }

  const normals = new Float32Array(indices.length * 3)
  for (const [index, corner] of indices.entries()) {
    const own = index - (index % 3)
    const ownLength = lengthOf(faces, own)
    let [x, y, z] = [0, 0, 0]
    for (let other = latest[placeOf[corner]!]!; other >= 0; other = before[other]!) {
      const face = other - (other % 3)
      const cosine = dot(faces, own, face) / (ownLength * lengthOf(faces, face) || 1)
      if (cosine < creaseCosine) continue
      x += faces[face]!
      y += faces[face + 1]!
      z += faces[face + 2]!
    }
    const length = Math.hypot(x, y, z) || 1
    normals[index * 3] = x / length
    normals[index * 3 + 1] = y / length
    normals[index * 3 + 2] = z / length
  }
  return normals
}

const dot = (values: Float32Array, a: number, b: number) =>
  values[a]! * values[b]! + values[a + 1]! * values[b + 1]! + values[a + 2]! * values[b + 2]!

const lengthOf = (values: Float32Array, at: number) => Math.sqrt(dot(values, at, at))

/** As long as the face is large, so that large faces count for more. */
function faceNormals(positions: Float32Array, indices: Uint32Array): Float32Array {
  const normals = new Float32Array(indices.length)
  for (let at = 0; at < indices.length; at += 3) {
    const [a, b, c] = [indices[at]! * 3, indices[at + 1]! * 3, indices[at + 2]! * 3]
    for (let axis = 0; axis < 3; axis++) {
      const [u, v] = [(axis + 1) % 3, (axis + 2) % 3]
      normals[at + axis] =
        (positions[b + u]! - positions[a + u]!) * (positions[c + v]! - positions[a + v]!) -
        (positions[b + v]! - positions[a + v]!) * (positions[c + u]! - positions[a + u]!)
    }
  }
  return normals
}
