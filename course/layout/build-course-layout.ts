/**
 * Turns a course's sources into its editable layout. The layers are made in the order in which
 * they are painted, bottom first, and their names are what the editor, the look panels and the
 * game find them by.
 */
import {
  type GroundSetting,
  type GroundSettingsView,
  groundSettingDefaults,
  resolveGroundSettings,
} from '../catalogs/surfaces/ground-settings'
import { isLowGroundOrSand } from '../catalogs/surfaces/paint-order'
import { makeCanvasProjector, type ProjectionParams } from '../geometry/canvas-projection'
import { isSliver } from '../geometry/is-sliver'
import { MostlyInside } from '../geometry/mostly-inside'
import type { Line, Projector, Ring } from '../geometry/point'
import { ringsOverlap } from '../geometry/ring-overlap'
import type { LandcoverRing, OsmGolf, RoadLine, TracedBridge } from '../sources/map/map-context'
import { assignClubhouseTypes } from './areas/clubhouse-types'
import {
  addGolfSurfaceLayers,
  type GolfRings,
  splitGolfAtIslands,
} from './areas/golf-surface-layers'
import { addHousesLayer, type HouseEntry } from './areas/houses-layer'
import { addLandcoverLayer } from './areas/landcover-layer'
import { addLandmarksLayer } from './areas/landmarks-layer'
import {
  addAutoHazardsLayer,
  addHazardsLayer,
  addWaterPenaltyLayer,
} from './areas/penalty-area-layers'
import { addVectorHoleLayers, addVectorLayer } from './areas/vector-layers'
import { addWaterIslandsLayer } from './areas/water-area-layers'
import { addWaterLayer } from './areas/water-layer'
import { type BuildContext, newBuildContext } from './build-context'
import { courseSharedEdges, ringsWithSharedEdges } from './curve-fitting'
import { addBackgroundLayer, backgroundRingsOf } from './ground/background-layer'
import {
  buildBoundaryLines,
  buildGroundBands,
  type GroundBandInput,
  type GroundBandResult,
} from './ground/ground-bands'
import { addGroundLayers } from './ground/ground-layers'
import { addOutOfBoundsLayer } from './ground/out-of-bounds-layer'
import { cardFromVector } from './holes/course-card'
import { buildHoleLayouts } from './holes/hole-layouts'
import { elementShapes, type VectorCourse } from './holes/vector-course'
import type { HoleLayout, LayoutFeature, LayoutLayer } from './layout-document'
import type { LayoutOptions } from './layout-options'
import { addBridgesLayer } from './lines/bridges-layer'
import { addInfrastructureLayer, bandFenceKinds } from './lines/infrastructure-layer'
import { powerLineSpans } from './lines/power-lines'
import { addRoadLayers, addSidewalksLayer, isSidewalk } from './lines/road-layers'
import { isOpenRoad, roadWidthOf } from './lines/road-width'
import { cutRoadsAtBridges } from './lines/roads-at-bridges'
import { addParkingTiersLayer } from './parking/parking-tiers-layer'

export interface CourseLayout {
  layers: LayoutLayer[]
  features: LayoutFeature[]
  holeLayouts: HoleLayout[]
  /** The course has ground of its own around its surfaces. */
  courseGround?: true
  /** How much grows on bare desert by default, from 0 to 1. */
  desertBaseCover?: number
}

export type LayoutProjection = ProjectionParams & { distance?: number }

export function buildCourseLayout(
  { vectorGPSObject: course }: { vectorGPSObject?: VectorCourse | null },
  projection: LayoutProjection,
  canvasSize: number,
  options: LayoutOptions = {},
): CourseLayout {
  if (!course) return { features: [], layers: [], holeLayouts: [] }
  const { clipBounds, groundSettings, nativeGround, memory } = options
  const sharedEdges =
    options.partOf?.sharedEdges ??
    memory?.courseEdges.update(ringsWithSharedEdges(options), clipBounds) ??
    courseSharedEdges(options)
  const build = newBuildContext({
    canvasSize,
    clipBounds,
    settings: resolveGroundSettings(
      options.groundSettings,
      groundSettingDefaults(options.nativeGround),
    ),
    sharedEdges,
    fits: memory?.fits ?? options.partOf?.fits,
    addCachedLayers: memory?.addLayers,
  })
  memory?.startBuild(JSON.stringify([canvasSize, clipBounds, groundSettings, nativeGround]))
  const project = makeCanvasProjector(projection, canvasSize)
  return addCourse(build, course, project, options)
}

function addCourse(
  build: BuildContext,
  course: VectorCourse,
  project: Projector,
  options: LayoutOptions,
): CourseLayout {
  const { settings, features, layers } = build
  const { osmGolf: golf, partOf, landcoverRings = [], roadLines = [], waterRings = [] } = options
  const { infrastructureLines = [], landmarks = [], bridges = [], heightmap } = options
  const context = partOf?.around.osmGolf ?? golf

  const backgroundRings = backgroundRingsOf(course, project, golf, options.synthesizeBackground)
  addBackgroundLayer(build, backgroundRings)

  const houses = typedHouses(options.houseRings ?? [], context)
  const groundInput =
    golf && backgroundRings.length === 0 && !partOf
      ? groundBandInput(build, golf, houses, options)
      : null
  const ground = groundInput && groundOf(groundInput)
  const addPineStraw = addGroundLayers(build, {
    options,
    computed: ground,
    isTreeGroundStored: isSet(options.groundSettings, 'treeGroundBands.stored'),
  })
  const addOutOfBounds = () =>
    addOutOfBoundsLayer(build, { options, backgroundRings, lines: ground })
  if (options.courseGroundOnly) {
    addPineStraw()
    addOutOfBounds()
    return { features, layers, holeLayouts: [] }
  }

  const landcoverOf = (...surfaces: string[]) =>
    landcoverRings.filter(({ surface }) => surfaces.includes(surface))
  addLandcoverLayer(build, 'OSM Beaches', landcoverOf('beach', 'dune'), 'beaches')
  addLandcoverLayer(build, 'OSM Rock', landcoverOf('rocks'), 'rock')
  addVectorHoleLayers(build, course, project)

  const islands = waterIslandsOf(options)
  const paths = splitLandcover(landcoverOf('dirt', 'gravel'), islands.isOnIsland)
  const surfaces = golf && splitGolfAtIslands(golf, islands.isOnIsland)
  const covering = coveringGolf(options, islands.isOnIsland)
  addGolfSurfaceLayers(build, surfaces?.main, {
    landcover: paths.main,
    context,
    covering: covering?.main,
    pineStraw: addPineStraw,
    alsoLayersOf: wholeMainGolf(options, surfaces?.island, islands.isOnIsland),
  })

  const vector = { project, biome: options.biome }
  addVectorLayer(build, 'Sand', course, 'Sand', vector)
  if (!options.omitVectorTrees) addVectorLayer(build, 'Vegetation', course, 'Vegetation', vector)
  if (!options.omitVectorPaths) {
    addVectorLayer(build, 'Bridges', course, 'Bridge', vector)
    addVectorLayer(build, 'Cart Paths', course, 'Path', vector)
  }
  if (!options.omitVectorTrees) addVectorLayer(build, 'Trees', course, 'Tree', vector)
  if (!options.omitVectorWater) {
    addVectorLayer(build, 'Streams', course, 'Creek', vector)
    addVectorLayer(build, 'Water', course, 'Water', vector)
  }

  const paved = landcoverRings.filter(({ surface }) => !isLowGroundOrSand(surface))
  const carParks = addLandcoverLayer(build, 'OSM Parking', paved, 'parking')
  addParkingTiersLayer(build, {
    carParks,
    storedTiers: options.parkingTiers ?? [],
    isStored: isSet(options.groundSettings, 'parkingTiers.stored'),
    roadLines,
    heightmap,
  })

  const { cartPathWidthM, oceanRings = [], waterwayLines = [], channelGround } = options
  const roads = { roadLines, bridges: partOf?.around.bridges ?? bridges }
  const pathLines = golf?.pathLines ?? []
  build.addCachedLayers(build, 'roads', addOpenRoads, { ...roads, pathLines, cartPathWidthM })
  const water = {
    waterRings,
    oceanRings,
    lakeRings: partOf?.around.lakeRings,
    islandRings: partOf?.around.waterIslandRings ?? options.waterIslandRings ?? [],
    waterwayLines,
    channelGround,
  }
  build.addCachedLayers(build, 'water', addWaterLayer, water, waterRings)
  addWaterIslandsLayer(build, islands.rings)
  addGolfSurfaceLayers(build, surfaces?.island, {
    landcover: paths.island,
    context,
    covering: covering?.island,
  })

  addBridgesLayer(build, bridges)
  const buildings = [...houses, ...vectorClubhouses(course, project, options)]
  build.addCachedLayers(build, 'houses', addHousesLayer, { buildings })
  build.addCachedLayers(build, 'infrastructure', addInfrastructure, {
    landmarks,
    infrastructureLines,
  })
  build.addCachedLayers(build, 'sidewalks', addOpenSidewalks, roads)

  addHazardsLayer(build, golf?.hazards ?? [])
  build.addCachedLayers(
    build,
    'water penalty areas',
    addWaterPenaltyLayer,
    // The rivers among them are taken from the layer that was made of all this.
    { ...water, waterIslands: islands.rings },
    [...waterRings, ...islands.rings],
  )
  const vectorWater = options.omitVectorWater ? [] : elementShapes(course.Water, project)
  addAutoHazardsLayer(build, [...vectorWater, ...waterRings], backgroundRings)
  addOutOfBounds()

  const { holeLayouts } = buildHoleLayouts(course, project, cardFromVector(course, project))
  return {
    features,
    layers,
    holeLayouts,
    ...(ground && { courseGround: true }),
    desertBaseCover: settings.desertCover(null, 'bare').plantPct / 100,
  }
}

interface Roads {
  roadLines: readonly RoadLine[]
  bridges: readonly TracedBridge[]
}

function addOpenRoads(
  build: BuildContext,
  {
    roadLines,
    bridges,
    pathLines,
    cartPathWidthM,
  }: Roads & { pathLines: readonly Line[]; cartPathWidthM?: number },
): void {
  const roads = cutRoadsAtBridges(roadLines, bridges).filter(line => !isSidewalk(line))
  addRoadLayers(build, roads, pathLines, cartPathWidthM)
}

function addOpenSidewalks(build: BuildContext, { roadLines, bridges }: Roads): void {
  addSidewalksLayer(build, cutRoadsAtBridges(roadLines, bridges).filter(isSidewalk))
}

function addInfrastructure(
  build: BuildContext,
  {
    landmarks,
    infrastructureLines,
  }: Required<Pick<LayoutOptions, 'landmarks' | 'infrastructureLines'>>,
): void {
  const power = powerLineSpans(infrastructureLines, landmarks)
  addLandmarksLayer(build, landmarks, power.yawByLandmark)
  addInfrastructureLayer(build, infrastructureLines, power)
}

function isSet(settings: readonly GroundSetting[] | null | undefined, key: string): boolean {
  return settings?.some(entry => entry.key === key && !entry.shape && entry.value === true) ?? false
}

function typedHouses(
  houses: readonly HouseEntry[],
  golf: OsmGolf | null | undefined,
): HouseEntry[] {
  const typed = golf ? assignClubhouseTypes(houses, golf.tees, golfSurfacesOf(golf)) : houses
  return typed.filter(({ points }) => !isSliver(points))
}

/** What no building stands on. */
function golfSurfacesOf({ tees, greens, fairways, bunkers }: OsmGolf): Ring[] {
  return [...tees, ...greens, ...fairways, ...bunkers]
}

const courseBuildings = new Set<string>(['clubhouse', 'starter_shack', 'washroom'])

function groundBandInput(
  { canvasSize, settings }: BuildContext,
  golf: OsmGolf,
  houses: readonly HouseEntry[],
  options: LayoutOptions,
): GroundBandInput & { settings: GroundSettingsView } {
  const ringsOf = (isOfCourse: boolean) =>
    houses
      .filter(({ type }) => courseBuildings.has(type) === isOfCourse)
      .map(({ points }) => points)
  return {
    golf,
    canvasSize,
    houses: ringsOf(false),
    clubhouseRings: ringsOf(true),
    fenceLines: (options.infrastructureLines ?? [])
      .filter(({ surface }) => bandFenceKinds.has(surface))
      .map(({ points }) => points),
    roads: (options.roadLines ?? [])
      .filter(({ points, surface, tags }) => points.length >= 2 && isOpenRoad(surface, tags))
      .map(({ points, surface, tags }) => ({ points, widthM: roadWidthOf(surface, tags) })),
    extraPlayableRings: options.extraPlayableRings ?? [],
    waterRings: options.waterRings ?? [],
    groundMap: options.groundMap,
    settings,
    nativeGround: options.nativeGround,
  }
}

/** Stored ground is drawn as it is, and working out new bands takes long. */
function groundOf(input: ReturnType<typeof groundBandInput>): GroundBandResult | null {
  if (!input.settings.groundStored) return buildGroundBands(input)
  const lines = buildBoundaryLines(input)
  return lines && { ...lines, roughBands: [], courseBuildingRough: [] }
}

interface WaterIslands {
  /** The islands that this build draws. */
  rings: Ring[]
  isOnIsland: (ring: Ring) => boolean
}

/** A partial build draws its own hazards only, but its golf may lie on any island there is. */
function waterIslandsOf({ osmGolf: golf, partOf, waterIslandRings }: LayoutOptions): WaterIslands {
  const holesOf = (from: OsmGolf | null | undefined) =>
    from?.hazards.flatMap(({ mappedAsWater, holes }) => (mappedAsWater && holes) || []) ?? []
  const rings = [...(partOf?.around.waterIslandRings ?? waterIslandRings ?? []), ...holesOf(golf)]
  const islands = new MostlyInside([...rings, ...holesOf(partOf?.around.osmGolf)])
  return { rings, isOnIsland: ring => islands.holds(ring) }
}

function splitLandcover(
  areas: readonly LandcoverRing[],
  isOnIsland: (ring: Ring) => boolean,
): { main: LandcoverRing[]; island: LandcoverRing[] } {
  return {
    main: areas.filter(({ points }) => !isOnIsland(points)),
    island: areas.filter(({ points }) => isOnIsland(points)),
  }
}

/**
 * Layers are told apart by their name and count. When a part of a course has golf on islands,
 * the layers below the water must be there too, or its greens would slip beneath the lake.
 */
function wholeMainGolf(
  { partOf }: LayoutOptions,
  islandGolf: GolfRings | undefined,
  isOnIsland: (ring: Ring) => boolean,
): GolfRings | undefined {
  const whole = partOf?.around.osmGolf
  if (!whole || !islandGolf) return undefined
  const hasIslandGolf = Object.values(islandGolf).some(
    rings => 'length' in rings && rings.length > 0,
  )
  return hasIslandGolf ? splitGolfAtIslands(whole, isOnIsland).main : undefined
}

/** A part of a course may hold an island without the bunker that covers it. */
function coveringGolf(
  { osmGolf: golf, partOf }: LayoutOptions,
  isOnIsland: (ring: Ring) => boolean,
) {
  const whole = partOf?.around.osmGolf
  const hasIslands = Object.values(golf?.islands ?? {}).some(rings => rings.length > 0)
  return whole && hasIslands ? splitGolfAtIslands(whole, isOnIsland) : undefined
}

function vectorClubhouses(
  course: VectorCourse,
  project: Projector,
  { houseRings = [], omitVectorHouses, osmGolf: golf }: LayoutOptions,
): HouseEntry[] {
  if (!course.Clubhouse || houseRings.length > 0 || omitVectorHouses) return []
  const surfaces = golf ? golfSurfacesOf(golf) : []
  return elementShapes(course.Clubhouse, project)
    .filter(points => points.length >= 3 && !surfaces.some(ring => ringsOverlap(points, ring)))
    .map(points => ({ points, type: 'house' }))
}
