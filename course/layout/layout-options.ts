import type { GroundSetting } from '../catalogs/surfaces/ground-settings'
import type { Line, Point, Ring } from '../geometry/point'
import type { GroundBandSource, OsmCtx, OsmGolf, TracedBridge } from '../sources/map/map-context'
import type { CanvasHeightmap } from '../sources/terrain/canvas-heightmap'
import type { FitMemory } from './curve-fitting'
import type { GroundMap } from './ground/ground-map-bands'
import type { LayerMemory } from './layer-memory'
import type { SharedEdgeIndex } from './shared-edges'

export interface StoredParkingTier {
  points: Ring
  ramp?: boolean
}

/** What a layout is built from besides the vector course; everything may be missing. */
export interface LayoutOptions
  extends Partial<Omit<OsmCtx, 'osmTreePoints' | 'osmForestRings' | 'clipBounds'>> {
  osmGolf?: OsmGolf | null
  clipBounds?: OsmCtx['clipBounds'] | null
  omitVectorHouses?: boolean

  groundSettings?: readonly GroundSetting[] | null
  groundBands?: readonly GroundBandSource[] | null
  treeGroundBands?: readonly GroundBandSource[] | null
  parkingTiers?: readonly StoredParkingTier[] | null
  groundMap?: GroundMap | null

  /** Where the course's trees stand; called only when ground is grown around them. */
  treePoints?: () => readonly Point[]
  treeGroundGrowth?: { buffer: (rings: Ring[], distance: number) => Ring[] } | null
  /** Counted as golf ground when the ground around the course is made. */
  extraPlayableRings?: readonly Ring[]

  /** "parkland", "links", "desert" and so on. */
  nativeGround?: string
  /** A biome of "pine" has pine straw where the vector course has sand. */
  biome?: string
  cartPathWidthM?: number

  heightmap?: CanvasHeightmap | null
  /** Ground fine enough to find the beds of streams in. */
  channelGround?: CanvasHeightmap | null
  yardFenceLines?: readonly Line[]

  /** Makes a background from the golf surfaces when the vector course has none. */
  synthesizeBackground?: boolean
  courseGroundOnly?: boolean
  /** Also draws the boundaries that the course does not play. */
  unplayedBoundaries?: boolean
  partOf?: PartOfCourse | null
  /** For whoever builds the same course again and again. */
  memory?: LayerMemory
}

/** For a build of a few shapes: the course that they have to fit into. */
export interface PartOfCourse {
  sharedEdges: SharedEdgeIndex
  /** For whoever builds parts of the same course again and again. */
  fits?: FitMemory
  around: {
    osmGolf?: OsmGolf | null
    waterIslandRings?: Ring[] | null
    /** What streams and roads are cut at; without them they are drawn whole. */
    lakeRings?: readonly Ring[] | null
    bridges?: readonly TracedBridge[] | null
  }
}
