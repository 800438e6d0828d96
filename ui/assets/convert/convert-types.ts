/** What a model's conversion is asked for, and what it gives. */
import type {
  BlendMode,
  CollisionMaterial,
  CollisionSurface,
  ShadingModel,
} from '../../../course/sources/map/custom-assets'

export type ModelFile = { name: string; bytes: Uint8Array }

export type MaterialChoice = {
  blendMode: BlendMode
  twoSided: boolean
  shadingModel: ShadingModel
  /** Null: the material plays as the whole asset does. */
  surfaceType?: CollisionMaterial | null
}

export type ConvertOptions = {
  /** Metres per unit of the file. */
  scale?: number
  surfaceType?: CollisionSurface
  /** By the material's name. */
  materials?: Record<string, MaterialChoice>
  /** Leaves the model where it stands in its file. */
  keepOrigin?: boolean
  /** A 4 by 4 matrix, column by column. */
  bake?: number[]
}

export type ConvertedMaterial = {
  name: string
  blendMode: BlendMode
  twoSided: boolean
  shadingModel: ShadingModel
  /** False: it plays as the whole asset does. */
  ownSurface: boolean
  surfaceType: CollisionMaterial
}

export type ConvertSummary = {
  /** Level 0 first. */
  lodTriangles: number[]
  /** In metres. */
  size: { x: number; y: number; z: number }
  textureCount: number
  textureBytes: number
  bytes: number
}

export type ConvertResult = {
  glb: Uint8Array<ArrayBuffer>
  /** Uncompressed, with small pictures, for the preview and the thumbnail. */
  previewGlb: Uint8Array<ArrayBuffer>
  /** A name that the file gives itself. */
  assetName?: string
  sourceFormat: string
  surfaceType: CollisionSurface
  materials: ConvertedMaterial[]
  summary: ConvertSummary
  notes: string[]
  sourceId?: string
}

export type ConvertProgress = (step: string, fraction: number) => void

export type ConvertJob = { id: number; files: ModelFile[]; options: ConvertOptions }

export type ConvertReply = { id: number } & (
  | { type: 'progress'; step: string; fraction: number }
  | { type: 'done'; result: ConvertResult }
  | { type: 'error'; reasons: string[] }
)
