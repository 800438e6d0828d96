/** A model as the converter works on it: standing still, in metres, plainly lit. */
import type { GLTF } from '@gltf-transform/core'
import type { AssetExtras } from '../../../server/asset-extras'
import type { MaterialChoice } from './convert-types'
import type { Picture } from './converter-ports'
import type { Level } from './mesh-part'

export type TextureSlot = 'baseColor' | 'emissive' | 'normal' | 'metallicRoughness' | 'occlusion'

export type SlotTexture = {
  picture: NamedPicture
  /** Which of the part's `uvs` lays it. */
  uvSet: number
  wrapS: GLTF.TextureWrapMode
  wrapT: GLTF.TextureWrapMode
}

export type NamedPicture = Picture & { name: string }

export type SolidMaterial = {
  /** No two materials of a model share one. */
  name: string
  baseColor: number[]
  metallic: number
  roughness: number
  emissive: number[]
  normalScale: number
  occlusionStrength: number
  alphaCutoff: number
  textures: Partial<Record<TextureSlot, SlotTexture>>
  /** What the file says of it; the player may have chosen otherwise. */
  choice: MaterialChoice
}

export type GivenHull = { surfaceType?: unknown; positions: Float32Array }

export type SolidModel = {
  materials: SolidMaterial[]
  /** Level 0, then those the file brings along. */
  levels: Level[]
  hulls: GivenHull[]
  notes: string[]
  /** Why it cannot become an asset. */
  refusals: string[]
  /** Kept out of the asset, which everybody reads: a stranger's model with it would replace the player's own. */
  sourceId?: string
} & Partial<Pick<AssetExtras, 'name' | 'surfaceType'>>
