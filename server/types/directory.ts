/** The course directory: every known course, its clubs, its places and its listings. */
import type { GeoBox } from '../../bridge/types/map-data'
import type { ElevationSourceItem } from '../../bridge/types/terrain'
import type { Bounds, CanvasPlan, LatLon } from './place'

export type Buildable = { ok: boolean; reason?: string | null }

type HolesPlayable = {
  playableHoles: number | null
  physicalHoles: number | null
  notPlayableReason?: string | null
  buildable?: Buildable | null
  terrainCached?: boolean
  terrainAvailable?: boolean
}

/** A version of a course that a player published. */
export type ListedVersion = {
  id: string
  courseId?: string | null
  backCourseId?: string | null
  title: string
  verified: boolean
  holeCount: number
  ownerName: string
  isMine: boolean
}

export type ClubCourseListing = HolesPlayable & {
  id: string
  name: string
  holeCount: number | null
  parTotal: number | null
}

export type OsmCourseType = 'way' | 'relation'

export type DirectoryHit = HolesPlayable & {
  id: string
  clubId: string | null
  clubName: string | null
  name: string
  osmName?: string | null
  userBuilt?: boolean
  isFantasy?: boolean
  isPracticeFacility?: boolean
  isPrivate?: boolean
  city: string | null
  state: string | null
  country: string | null
  address?: string | null
  lat: number | null
  lon: number | null
  altitudeM?: number | null
  holeCount: number | null
  parTotal: number | null
  designer?: string | null
  partialCard?: { holes: number; atLeast: number } | null
  favourited?: boolean
  osm?: {
    osmType: OsmCourseType
    osmId: number
    identityId: number
    holesMapped?: number
  } | null
  versions?: ListedVersion[] | null
  courses?: ClubCourseListing[] | null
  nines?: ClubCourseListing[] | null
  facilities?:
    | { id: string; name: string; isPrivate?: boolean; versions?: ListedVersion[] }[]
    | null
}

export type DirectorySearchReply = { items: DirectoryHit[]; total: number }
export type SearchFilters = Record<string, string | number | boolean | null | undefined>

export type Region = { code: string; name: string; aliases: string[]; bounds: Bounds }
export type City = { id: string | null; name: string; lat: number; lon: number }
export type FoundCity = City & {
  state: string | null
  stateCode: string | null
  country: string
  countryCode: string
}
export type CityRecord = { name: string; state?: string | null; lat: number; lon: number }

export type FoundPlace = LatLon & {
  address: string | null
  label: string
  city: string | null
  postcode: string | null
  bounds?: GeoBox
}

export type ClubListing = {
  id: string
  name: string
  city: string | null
  km: number | null
  courses: number
}

export type ClubCourse = {
  id: string
  name: string
  nine: boolean
  holes: number
  here: boolean
  altitudeM: number | null
  windTowardDeg: number | null
  designer: string | null
}

export type NinesToPlay = {
  nines: { courseId: string; name: string; holes: number; par?: number | null }[]
}

export type UserCourse = {
  id: string
  isPlayable: boolean
  isMine: boolean
  ownerName: string
  holeCount: number
}

/** Sides beyond the plan's square are given only for a footprint that is not one. */
export type Footprint = CanvasPlan & {
  widthMeters?: number
  lengthMeters?: number
  /** `holes`, `manual` or where else it came from. */
  source?: string
  terrainBuilt?: boolean
  terrainPlayable?: boolean
}

export type CourseGeometry = {
  /** GeoJSON features; `kind` of their properties tells holes from outlines. */
  features: {
    type: 'Feature'
    geometry: unknown
    properties: Record<string, unknown> | null
  }[]
  bounds?: Bounds | null
  footprint?: Footprint | null
  buildable?: Buildable | null
  onPolygon?: boolean
  hasGeometry: boolean
}

export type OsmFreshness = {
  /** OpenStreetMap changes on their way into the course. */
  pending?: { changesetIds: number[]; stage: string; since: string; error?: string }
  currentTo?: string
  lastChangeAt?: string
}

export type ElevationSourceGroup = {
  datasetKey?: string
  recommended?: boolean
  /** `lidar` when absent. */
  tier?: string
  sourceLabel?: string
  source?: string
  group?: string
  resolution?: number | string
  qualityLevel?: string
  pointDensity?: number | string
  overlapPercent?: number
  year?: number | string
  cached?: boolean
  unprocessable?: boolean
  items: ElevationSourceItem[]
}

export type DirectoryElevation = { plan: CanvasPlan | null; groups: ElevationSourceGroup[] }

/** A plan as requests spell it. */
export type FlatCanvasPlan = {
  centerLat: number
  centerLon: number
  innerMeters: number
  outerMeters: number
}

export type ElevationDatasetRecord = {
  label: string
  items: ElevationSourceItem[]
  plan?: FlatCanvasPlan
}

export type TerrainBuildRecord = {
  sourceLabel: string
  files: { rawHeightmap?: string; [file: string]: unknown }
  /** The heights within the footprint. */
  minMax: { inner?: { minMeters: number; maxMeters: number } | null } | null
  outputCrs: string | null
  datasetKey: string
  datumOperation?: string | null
  /** Aerial pictures were stored with it. */
  hasOverlays?: boolean
}

export type GroundTile = { level: number; y: number; x: number }
export type GroundTiles = {
  tiles: (GroundTile & { built: boolean; input: object })[]
  ground: string | null
}
export type GroundTileRecord = { stats: unknown; classesGeoJson: string }

export type WaterEdges = { synced: boolean; input?: { course: object; ref: unknown } }
export type WaterEdgesRecord = { boundary: unknown; stats: unknown; edgesGeoJson: string }

export type RuntimePackage = {
  ready?: boolean
  downloadUrl?: string | null
  /** `building` while the server builds the package. */
  reason?: string | null
  error?: string | null
  retryAfterSeconds: number | null
}
