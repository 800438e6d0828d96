/**
 * What the course trace hands on: the surroundings read from the map's layers (`osmCtx`)
 * and the golf surfaces (`osmGolf`). Every list here is a slot of the prepared sources.
 * Coordinates are canvas metres. Point arrays carry their provenance by identity, so a copy
 * of one must take it over.
 */

import type { OsmTags } from '../../catalogs/osm-element'
import type { AxisBox, Line, Point, Ring } from '../../geometry/point'
import type { PenaltyAreaType } from '../document/prepared-sources'
import type { GolfHole } from '../golf/golf-shape'
import type { BuildingRecord } from './building-record'

export type OsmCtx = {
  houseRings: HouseRecord[]
  roadLines: RoadLine[]
  osmTreePoints: TreePoint[]
  osmForestRings: ForestRing[]
  /** Inland water, then the sea. */
  waterRings: Ring[]
  oceanRings: Ring[]
  waterIslandRings: Ring[]
  waterwayLines: WaterwayLine[]
  landcoverRings: LandcoverRing[]
  infrastructureLines: InfrastructureLine[]
  landmarks: Landmark[]
  bridges: TracedBridge[]
  bridgeAreas: BridgeArea[]
  omitVectorWater: boolean
  omitVectorTrees: boolean
  omitVectorPaths: boolean
  clipBounds: AxisBox
}

export type HouseRecord = {
  points: Ring
  type: BuildingType
  /** "building=" and the tag's value. */
  source: string
  tags?: OsmTags
  osmRef?: string
  roofFaces?: RoofFace[]
  building?: BuildingRecord
  mesh?: string
  scheme?: string
  spacingCm?: number
}

export const buildingTypes = [
  'house',
  'apartments',
  'commercial',
  'industrial',
  'garage',
  'shed',
  'religious',
  'agricultural',
  'public',
  'tower',
  'stadium',
  'bunker',
  'ruin',
  'tent',
  'clubhouse',
  'starter_shack',
  'washroom',
  'other',
] as const

export type BuildingType = (typeof buildingTypes)[number]

/** `heights` holds one height in metres per point. */
export type RoofFace = { points: Ring; heights: number[] }

export type RoadLine = {
  surface: string
  isBridge: boolean
  tags?: OsmTags
  osmRef?: string
  points: Line
}

export type TreePoint = {
  point: Point
  tags?: OsmTags
  osmRef?: string
  /** What grows there, when the course says so: a species or a planting mix. */
  treeType?: string
}

export type ForestRing = {
  points: Ring
  tags?: OsmTags
  osmRef?: string
  treeSpacingCm?: number
  /** A planting mix, "mix:…". */
  treeType?: string
}

export type WaterwayLine = {
  surface: 'river'
  /** The map's `waterway` value unless the course says river or stream. */
  kind: string
  tags?: OsmTags
  points: Line
  /** [x, y, width] of every node with a known width. */
  widthSamples?: [number, number, number][]
  /** One width per node, where a player set one. */
  widthsM?: (number | null)[]
}

/** What `waterStage` gives before clipping. */
export type WaterResult = {
  rings: Ring[]
  oceanRings: Ring[]
  islands: Ring[]
  lines: WaterwayLine[]
}

export type LandcoverRing = { surface: string; source: string; tags?: OsmTags; points: Ring }

export type InfrastructureLine = { surface: string; source: string; tags?: OsmTags; points: Line }

export type BridgeArea = { tags: OsmTags; points: Ring }

/** What `infrastructureStage` gives before clipping. */
export type InfrastructureResult = { lines: InfrastructureLine[]; bridgeAreas: BridgeArea[] }

export type Landmark = {
  type: string
  source: string
  point: Point
  heightM?: number
  tags?: OsmTags
  /** Only placed objects have an id of their own. */
  id?: string
  osmRef?: string
}

export type BridgeKind = 'road_bridge' | 'path_bridge'

export type TracedBridge = {
  surface: 'bridge'
  kind: BridgeKind
  points: Line
  origin: 'tagged' | 'synth'
  tags?: OsmTags
  /** The road line it lies on, and from where to where along it, in metres. */
  sourceIndex: number
  fromM: number
  toM: number
}

export type OsmGolf = {
  tees: Ring[]
  greens: Ring[]
  fairways: Ring[]
  bunkers: Ring[]
  roughs: Ring[]
  fringes: Ring[]
  paths: Ring[]
  pathLines: Line[]
  hazards: TracedHazard[]
  /** By number, the unnumbered ones last. */
  holes: TracedHole[]
  pins: Point[]
  courseBoundary?: Ring[]
  /** Boundaries around none of the course's holes. */
  otherBoundaries?: Ring[]
  semiRoughs?: { points: Ring }[]
  islands?: GolfIslands
  teePads?: TeePad[]
}

/** What lies inside a surface without belonging to it. */
export type GolfIslands = {
  tees?: Ring[]
  greens?: Ring[]
  fairways?: Ring[]
  bunkers?: Ring[]
  fringes?: Ring[]
}

/** `ring` is the same array as the tee's in `tees`; `ref` is the hole it serves. */
export type TeePad = { ring: Ring; ref?: number; name?: string }

export type TracedHazard = {
  hazardType: PenaltyAreaType
  key?: string
  ring: Ring
  holes?: Ring[]
  mappedAsWater?: true
}

/** Its number is 0 when it has none. */
export type TracedHole = GolfHole & { line: Line }

export type GroundBandSource = {
  surface: 'rough' | 'deep_rough' | 'desert' | 'pine_straw'
  points: Ring
  ground?: unknown
}
