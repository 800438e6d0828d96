/**
 * The data of its own that a converted model carries among the `extras` of its `.glb`. The
 * converter writes it, and whoever stores or draws the model reads there what glTF cannot say.
 */
import {
  assetExtrasKey,
  type BlendMode,
  type CollisionMaterial,
  type CollisionSurface,
  type ShadingModel,
} from '../course/sources/map/custom-assets'

export type MaterialExtras = {
  name: string
  blendMode: BlendMode
  twoSided: boolean
  shadingModel: ShadingModel
  /** What the ball plays it as; never missing, since a missing one reads as wood. */
  surfaceType: CollisionMaterial
}

/** A convex solid that the ball meets. */
export type HullExtras = {
  surfaceType: CollisionSurface
  /** x, y and z of each corner in metres, one after another. */
  points: number[]
}

export type AssetExtras = {
  name?: string
  surfaceType: CollisionSurface
  /** In metres. */
  size: { x: number; y: number; z: number }
  /** Level 0 first. Each is one mesh of the file, named by its place there. */
  lods: { mesh: number; triangles: number }[]
  materials: MaterialExtras[]
  hulls: HullExtras[]
}

/** What a file says of itself; undefined for anything that is no converted model. */
export function readAssetExtras(glb: Uint8Array): AssetExtras | undefined {
  const json = readGlb(glb)?.json as { extras?: Record<string, unknown> } | undefined
  const extras = json?.extras?.[assetExtrasKey] as AssetExtras | undefined
  return Array.isArray(extras?.lods) && extras.size ? extras : undefined
}

const glbMagic = 0x46546c67
const jsonChunk = 0x4e4f534a
const binaryChunk = 0x004e4942

/** The two parts of a binary glTF file; undefined for any other file. */
export function readGlb(glb: Uint8Array): { json: unknown; binary?: Uint8Array } | undefined {
  const view = new DataView(glb.buffer, glb.byteOffset, glb.byteLength)
  const chunkAt = (start: number, type: number) => {
    if (glb.byteLength < start + 8 || view.getUint32(start + 4, true) !== type) return undefined
    return glb.subarray(start + 8, start + 8 + view.getUint32(start, true))
  }
  if (glb.byteLength < 20 || view.getUint32(0, true) !== glbMagic) return undefined
  const text = chunkAt(12, jsonChunk)
  if (!text) return undefined
  try {
    const json = JSON.parse(new TextDecoder().decode(text))
    return { json, binary: chunkAt(20 + text.byteLength, binaryChunk) }
  } catch {
    return undefined
  }
}
