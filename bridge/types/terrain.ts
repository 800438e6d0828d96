import type { GeoBox } from './map-data'

/** What a terrain run is asked to build; the host passes it to the terrain runner. */
export interface TerrainJobPayload {
  contribute?: {
    directoryId: string
    datasetKey: string
    plan: { centerLat: number; centerLon: number; innerMeters: number; outerMeters: number }
  }
  [field: string]: unknown
}

export interface TerrainJobResult {
  ok: boolean
  cancelled: boolean
  minMax?: unknown
  warnings?: string[]
  error?: string
}

export interface TerrainProgress {
  phase: 'compute' | 'uploading' | 'done' | 'cancelled' | 'error'
  stepId?: string
  stepLabel?: string
  stepPercent?: number
  stepDetail?: string
  overallPercent?: number
  message?: string
  filesDone?: number
  filesTotal?: number
  error?: string
}

export interface TerrainScanProgress {
  stepId: string
  stepLabel: string
  stepPercent: number
  overallPercent: number
}

export interface ImportedTerrainFile {
  fileId: string
  fileName: string
  filePath: string
  crs: string
  wgs84Bounds: { minX: number; minY: number; maxX: number; maxY: number }
  /** A GeoJSON feature whose first ring outlines the data. */
  boundary: unknown
  /** Why the file cannot be used. */
  error?: string
}

export interface TerrainEnvStatus {
  provisioned: boolean
  envDir: string
  condaBin?: string
  missing?: string[]
  override?: boolean
  problem?: string
}

export interface TerrainEnvProgress {
  phase: 'micromamba' | 'creating' | 'pruning' | 'done' | 'error'
  message?: string
  error?: string
}

export interface TerrainEnvResult {
  ok: boolean
  error?: string
  condaBin?: string
}

export interface CrownExtractResult {
  box: GeoBox
  covered: boolean
  readMs: number
  ms: number
  crownsBase64: string
}

export interface GroundCoverResult {
  stats: Record<string, unknown>
  classesGeoJson: string
}

export interface WaterEdgesResult {
  stats: Record<string, unknown>
  edgesGeoJson: string
}

export interface ViewshedRequest {
  observers: unknown[]
  settings?: Record<string, unknown>
}

interface ViewArea {
  ring: [number, number][]
  areaKm2: number
  maxM: number
}

export interface ViewshedResult {
  observers: number
  settings: { radiusM: number; readableM: number; objectM: number; marginM: number }
  detail: ViewArea
  horizon: ViewArea
}

export interface ExtractProgress {
  extractor: 'groundcover' | 'wateredges' | 'viewshed'
  percent: number
  message: string
}
