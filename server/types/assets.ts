/** The models and pictures that players upload for their courses. */
import type { BlendMode, ShadingModel } from '../../course/sources/map/custom-assets'

export type AssetKind = 'model' | 'image'

export type AssetMaterial = {
  name?: string
  blendMode?: BlendMode
  twoSided?: boolean
  shadingModel?: ShadingModel
  /** Older assets hold older names; read it with `collisionMaterialOf`. */
  surfaceType?: string | null
}

export type CustomAsset = {
  id: string
  kind: AssetKind
  name: string
  thumbnailUrl: string
  bytes: number
  contentHash?: string
  /** Missing means 1. */
  version?: number
  /** Taken out of its owner's library; courses keep it. */
  deleted?: boolean
  /** In metres; models only, as what follows. */
  size?: { x: number; y: number; z: number }
  /** Triangles of each level of detail, the finest first. */
  lodTriangles?: number[]
  surfaceType?: string | null
  materials?: AssetMaterial[]
  /** In pixels; pictures only. */
  imageSize?: { width: number; height: number }
}

export type AssetUsage = { count: number; maxCount: number; bytes: number; maxBytes: number }

export type AssetList = { items: CustomAsset[]; usage: AssetUsage }

export type AssetVersion = {
  id: string
  version: number
  createdAt: string
  bytes: number
  /** The version that courses draw. */
  current: boolean
}

export type UploadSlot = {
  uploadUrl: string
  requiredHeaders: Record<string, string>
  objectKey: string
}

/** `unchanged` and `existing` say that the player had this very content already. */
export type UploadOutcome = 'created' | 'version' | 'unchanged' | 'existing'

export type StoredAsset = { asset: CustomAsset; outcome?: UploadOutcome }

export type ModelUploadSizes = { glbBytes: number; thumbnailBytes: number; conversionOf?: string }

export type ModelUpload = {
  name: string
  glbObjectKey: string
  thumbnailObjectKey: string
  sourceFormat: string
  /** The course whose conversion the asset belongs to; it then counts apart. */
  conversionOf?: string
  /** By it the server knows a new version of an asset. */
  sourceId?: string
}

export type ConversionAllowance = {
  usage: AssetUsage
  placements: { placed: number; drafted: number; max: number }
  /** In metres. */
  canvasSize: number
  /** Placements go into the player's draft of the course it joined. */
  draft: boolean
}

export type AssetPlacement = {
  instance: string
  assetId: string
  contentHash: string
  canvasX: number
  canvasY: number
  yawDeg: number
  scale: number
}
