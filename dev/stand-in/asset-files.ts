/** What the server reads out of uploaded models and pictures. */
import { assetExtrasKey, collisionMaterialOf } from '../../course/sources/map/custom-assets'
import { Refusal } from './routing'

type Accessor = { count: number; min?: number[]; max?: number[] }
type Primitive = { indices?: number; attributes: Record<string, number> }
type Gltf = {
  extras?: Record<string, unknown>
  accessors?: Accessor[]
  meshes?: { primitives: Primitive[] }[]
  materials?: { name?: string; extras?: Record<string, unknown> }[]
}

const refusal = (reason: string) => new Refusal(400, reason, 'asset_refused', { reasons: [reason] })

function readGltf(bytes: Uint8Array): Gltf {
  const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  try {
    if (file.toString('latin1', 0, 4) !== 'glTF') throw new Error('not binary glTF')
    return JSON.parse(file.toString('utf8', 20, 20 + file.readUInt32LE(12)))
  } catch {
    throw refusal('The file is no model.')
  }
}

/** Compressed meshes still tell their extents and counts. */
export function describeModel(bytes: Uint8Array) {
  const { accessors = [], meshes = [], materials = [], extras } = readGltf(bytes)
  const own = ownData(extras)
  const levels = Array.isArray(own.lods) ? own.lods.map(Number) : [0]
  const trianglesOf = (mesh: number) =>
    (meshes[mesh]?.primitives ?? []).reduce((sum, { indices, attributes }) => {
      const accessor = accessors[indices ?? attributes.POSITION ?? -1]
      return sum + Math.floor((accessor?.count ?? 0) / 3)
    }, 0)
  const lodTriangles = levels.map(trianglesOf)
  if (!lodTriangles[0]) throw refusal('There is nothing solid in the model.')

  const places = (meshes[levels[0]!]?.primitives ?? []).flatMap(
    ({ attributes }) => accessors[attributes.POSITION ?? -1] ?? [],
  )
  const extent = (axis: number) =>
    Math.max(...places.map(({ max }) => max?.[axis] ?? 0)) -
    Math.min(...places.map(({ min }) => min?.[axis] ?? 0))
  const surfaceOf = (data: Record<string, unknown>) => collisionMaterialOf(data.surfaceType)
  const surfaceType = surfaceOf(own) ?? 'wood'
  return {
    size: { x: extent(0), y: extent(1), z: extent(2) },
    lodTriangles,
    surfaceType,
    materials: materials.map(({ name = '', extras }) => {
      const surface = surfaceOf(ownData(extras)) ?? surfaceType
      return { name, surfaceType: surface }
    }),
  }
}

const ownData = (extras: Record<string, unknown> | undefined) =>
  (extras?.[assetExtrasKey] ?? {}) as Record<string, unknown>

export function readPictureSize(bytes: Uint8Array) {
  const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  if (file.length < 24 || file.toString('latin1', 1, 4) !== 'PNG') {
    throw refusal('The file is no PNG picture.')
  }
  return { width: file.readUInt32BE(16), height: file.readUInt32BE(20) }
}
