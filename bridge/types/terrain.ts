import type { GeoBox } from './map-data'

/** The square a build is made for, flat as the server takes it. */
export interface TerrainPlan {
  centerLat: number
  centerLon: number
  innerMeters: number
  outerMeters: number
}

type Ring = [lon: number, lat: number][]

/** A coordinate reference system as surveys and the search for one name it. */
export interface CrsRecord {
  id?: { authority: string; code: string | number }
  name?: string
  /** Of its heights. */
  unit?: string
  [field: string]: unknown
}

/** A dataset of a survey, as the server lists it or as an imported file gives it. */
export interface ElevationSourceItem {
  title?: string
  name?: string
  downloadURL?: string
  downloadUrl?: string
  /** Of a file that a player has imported. Only that player's launcher has it. */
  _importFileId?: string
  /** Where it lies there, which others don't learn. Listings of older launchers say it, and nobody believes them. */
  _file?: string
  crs?: CrsRecord | string | null
  [field: string]: unknown
}

/** What a terrain run is asked to build; the host passes it to the terrain runner. */
export interface TerrainJobPayload {
  contribute?: { directoryId: string; datasetKey: string; plan?: TerrainPlan }
  ownerId?: string
  courseId?: string
  courseTitle?: string
  outputFolder?: string
  tasksEnabled?: {
    /** Exactly false asks for imagery and shading alone. */
    terrain?: boolean
    heightmaps?: boolean
    overlays?: { google?: boolean; bing?: boolean; hillshade?: boolean; outer?: boolean }
  }
  coordinates?: { inner: Ring; outer: Ring; center: [lon: number, lat: number] }
  /** Sides of the inner and outer square in kilometres. */
  distance?: number
  outerDistance?: number
  dataSource?: { items: ElevationSourceItem[] }
  /** What the player says of imported files. Their listing is no proof of it: others can write there. */
  chosenCrs?: CrsRecord | null
  /** Metres per cell. */
  resolution?: { inner: number; outer: number }
  /** A stored heightmap to shade, with the projection it was made in. */
  hillshadeSource?: { rawHeightmapUrl: string; minMeters: number; maxMeters: number }
  sourceCrsProj4?: string
  sourceDatumOperation?: string | null
}

export interface TerrainJobResult {
  ok: boolean
  cancelled: boolean
  minMax?: unknown
  warnings?: string[]
  error?: string
  /** Of a failure that the page has its own words for. */
  code?: string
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
  /** Tells a newer survey from the one before it, whose files may have the same names. */
  edition: string
  crs: CrsRecord | null
  wgs84Bounds: { minX: number; minY: number; maxX: number; maxY: number } | null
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

export interface ViewshedSettings {
  radiusM: number
  readableM: number
  objectM: number
  marginM: number
}

export interface ViewshedRequest {
  /** Points of the course's play, as the server gives them. */
  observers: unknown[]
  settings?: Partial<ViewshedSettings>
}

interface ViewArea {
  ring: [number, number][]
  areaKm2: number
  maxM: number
}

export interface ViewshedResult {
  observers: number
  settings: ViewshedSettings
  detail: ViewArea
  horizon: ViewArea
}

export interface ExtractProgress {
  extractor: 'groundcover' | 'wateredges' | 'viewshed'
  percent: number
  message: string
}
