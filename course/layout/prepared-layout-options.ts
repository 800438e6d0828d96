/** What the builder takes from a course's decoded sources and its settings. */
import type { GroundSetting } from '../catalogs/surfaces/ground-settings'
import type { Ring } from '../geometry/point'
import type { GroundBandSource, OsmCtx, OsmGolf } from '../sources/map/map-context'
import type { CanvasHeightmap } from '../sources/terrain/canvas-heightmap'
import type { TraceInput } from '../sources/trace/trace-input'
import { buildTreeSet, type CourseTreeSources } from '../sources/trees/course-tree-set'
import { courseSharedEdges } from './curve-fitting'
import type { HoleLayout } from './layout-document'
import type { LayoutOptions, StoredParkingTier } from './layout-options'

/**
 * Apart from osmCtx, a source declared here may be absent or null, and both are treated alike
 * below.
 */
export interface PreparedCourse extends CourseTreeSources {
  osmCtx: OsmCtx
  osmGolf?: OsmGolf | null
  groundSettings?: GroundSetting[] | null
  groundBands?: GroundBandSource[] | null
  treeGroundBands?: GroundBandSource[] | null
  parkingTiers?: StoredParkingTier[] | null
  heightmap?: CanvasHeightmap | null
}

/** The editor shows what is stored: none of these is worked out anew. */
const shownAsStored = [
  'groundBands.stored',
  'treeGroundBands.stored',
  'boundary.stored',
  'parkingTiers.stored',
]

/**
 * Half the side of the square around a tee box, which makes it 12 m wide.
 */
const teeReachM = 6

export function preparedLayoutOptions(
  input: TraceInput,
  prepared: PreparedCourse,
  layouts: readonly HoleLayout[] | null | undefined,
): LayoutOptions {
  // The two tree lists are taken out of the context, so the options carry trees through treePoints
  // alone.
  const { osmTreePoints: _trees, osmForestRings: _forests, ...context } = prepared.osmCtx ?? {}
  const { osmGolf, groundBands, treeGroundBands, parkingTiers, heightmap } = prepared
  // Course-wide entries for the stored keys are dropped here and added again below as true, so a
  // saved false cannot win. Entries with a shape stay.
  const settings = (prepared.groundSettings ?? []).filter(
    ({ key, shape }) => shape || !shownAsStored.includes(key),
  )
  // The conditional spreads leave a key out altogether when its value is missing, and an empty
  // list or a width of 0 counts as missing.
  return {
    ...context,
    osmGolf,
    // A function, so the tree set is built only when the trees are asked for, and again on each
    // call.
    treePoints: () => buildTreeSet(input, prepared).points.map(({ point }) => point),
    ...(layouts && { extraPlayableRings: layouts.flatMap(teeSquares) }),
    ...(input.nativeGround && { nativeGround: input.nativeGround }),
    ...(input.cartPathWidthM && { cartPathWidthM: input.cartPathWidthM }),
    groundSettings: [...settings, ...shownAsStored.map(key => ({ key, value: true }))],
    ...(groundBands?.length && { groundBands }),
    ...(treeGroundBands?.length && { treeGroundBands }),
    ...(parkingTiers?.length && { parkingTiers }),
    ...(heightmap && { heightmap }),
    ...(input.terrainTier === 'lidar' &&
      heightmap?.canvasSizeMeters && { channelGround: heightmap }),
  }
}

/**
 * Corners run round the square in order without repeating the first. A tee at (10, 20) spans 4 to
 * 16 and 14 to 26; a hole without tee boxes adds nothing.
 */
const teeSquares = ({ teeBoxes }: HoleLayout): Ring[] =>
  (teeBoxes ?? []).map(({ x, y }) => [
    [x - teeReachM, y - teeReachM],
    [x + teeReachM, y - teeReachM],
    [x + teeReachM, y + teeReachM],
    [x - teeReachM, y + teeReachM],
  ])

/** For partial builds: the edges that the shapes of the whole course share. */
export function sharedEdgesOf(...course: Parameters<typeof preparedLayoutOptions>) {
  // Goes through the same options as a full build, so it needs the whole course's input even when
  // only a part is rebuilt.
  return courseSharedEdges(preparedLayoutOptions(...course))
}
