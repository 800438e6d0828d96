/**
 * Makes the ground that the map leaves out: rough and native bands around the course, the
 * rough about its buildings, and the out-of-bounds lines.
 */
import type { GroundSettingsView } from '../../catalogs/surfaces/ground-settings'
import {
  clipRingToBox,
  innerCanvasBox,
  isInBox,
  pointInAnyRing,
} from '../../geometry/canvas-geometry'
import type { AxisBox, Line, Point, Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { ringArea } from '../../geometry/ring-area'
import { isInnerBoundary, ringPointListId } from '../../sources/document/shape-provenance'
import type { OsmGolf } from '../../sources/map/map-context'
import { growCourseArea } from './course-area'
import { distanceBands, type GroundBand } from './distance-bands'
import { type GroundMap, groundMapBands } from './ground-map-bands'
import { inBoundsRegion, type RoadStrip } from './in-bounds-region'
import { bufferLines, cleanRings, densifyLine, growRings, unionReaches } from './ring-buffers'

export interface GroundBandInput {
  golf: Pick<
    OsmGolf,
    'tees' | 'greens' | 'fairways' | 'bunkers' | 'fringes' | 'roughs' | 'courseBoundary'
  > & { hazards: readonly { ring: Ring }[]; holes: readonly { line: Line }[] }
  canvasSize: number
  /** Buildings that bound the course, and those that belong to it. */
  houses: readonly Ring[]
  clubhouseRings: readonly Ring[]
  fenceLines: readonly Line[]
  roads: readonly RoadStrip[]
  extraPlayableRings: readonly Ring[]
  waterRings: readonly Ring[]
  groundMap?: GroundMap | null
  settings: Pick<GroundSettingsView, 'ground' | 'useGroundMap' | 'boundaryMode' | 'boundaryStored'>
  nativeGround?: string
}

export interface BoundarySource {
  /** The ring of the prepared sources that a line was made from. */
  ring: Ring
  /** The line is that ring unchanged. */
  asMapped: boolean
}

export interface BoundaryLines {
  outOfBounds: Ring[]
  outOfBoundsSources: (BoundarySource | null)[]
  innerOutOfBounds: Ring[]
  innerOutOfBoundsSources: (BoundarySource | null)[]
}

export interface GroundBandResult extends BoundaryLines {
  roughBands: GroundBand[]
  courseBuildingRough: Ring[]
}

const boundaryReachM = 50
const smallestRegionM2 = 400
const buildingRoughM = 12
const partlyOutsideReachM = 3
const holeCorridorM = 10
const holeTestStepM = 5

/** None when the course has no golf surface to put ground around. */
export function buildGroundBands(input: GroundBandInput): GroundBandResult | null {
  const courseArea = courseAreaOf(input)
  if (!courseArea) return null
  const { settings, clubhouseRings, canvasSize } = input
  const canvas = innerCanvasBox(canvasSize)
  return {
    ...boundaryLinesOf(input, courseArea),
    roughBands: roughBandsOf(input, courseArea, canvas),
    courseBuildingRough: settings.boundaryStored
      ? []
      : growRings(clubhouseRings, buildingRoughM)
          .map(ring => clipRingToBox(ring, canvas))
          .filter(ring => ring.length >= 3),
  }
}

/**
 * The out-of-bounds lines alone, for builds that draw stored ground bands. With a stored
 * boundary this needs no raster work at all.
 */
export function buildBoundaryLines(input: GroundBandInput): BoundaryLines | null {
  const courseArea = courseAreaOf(input)
  return courseArea ? boundaryLinesOf(input, courseArea) : null
}

function courseAreaOf({ golf, extraPlayableRings }: GroundBandInput): Ring[] | undefined {
  const { tees, greens, fairways, bunkers, fringes, holes } = golf
  const area = growCourseArea(
    [...tees, ...greens, ...fairways, ...bunkers, ...fringes, ...extraPlayableRings],
    extraPlayableRings,
    holes.map(({ line }) => line),
  )
  return cleanRings(area).length > 0 ? area : undefined
}

/** Ground wholly under water, unless it carries an island green or the like. */
function isUnderWater(ring: Ring, waterRings: readonly Ring[], courseArea: readonly Ring[]) {
  return (
    waterRings.length > 0 &&
    ring.every(point => pointInAnyRing(point, waterRings)) &&
    !courseArea.some(([first]) => first && pointInRing(first, ring))
  )
}

function roughBandsOf(
  { golf, settings, groundMap, nativeGround, waterRings }: GroundBandInput,
  courseArea: Ring[],
  canvas: AxisBox,
): GroundBand[] {
  const rough = settings.ground('rough')
  const native = settings.ground('native')
  const bands =
    settings.useGroundMap && groundMap && groundMap.pieces.length > 0
      ? groundMapBands(groundMap, courseArea, canvas, nativeGround)
      : distanceBands(
          courseArea,
          golf.roughs,
          rough.widthM + native.widthM,
          rough.widthM,
          native.on,
          nativeGround,
        )
  const water = cleanRings(waterRings)
  return bands
    .filter(({ points }) => !isUnderWater(points, water, courseArea))
    .map(band => ({ ...band, points: clipRingToBox(band.points, canvas) }))
    .filter(({ points }) => points.length >= 3)
}

function boundaryLinesOf(input: GroundBandInput, courseArea: Ring[]): BoundaryLines {
  const { golf, settings, canvasSize, waterRings } = input
  const mapped = (golf.courseBoundary ?? []).flatMap(source =>
    cleanRings([source]).map(ring => ({
      ring,
      source: { ring: source, asMapped: true },
      isInner:
        settings.boundaryMode(
          ringPointListId(source),
          isInnerBoundary(source) ? 'inner' : 'outer',
        ) === 'inner',
    })),
  )
  const inner = mapped.filter(({ isInner }) => isInner)
  const outer = mapped.filter(({ isInner }) => !isInner)
  const outerRings = outer.map(({ ring }) => ring)
  const linesOf = (
    outOfBounds: Ring[],
    outOfBoundsSources: (BoundarySource | null)[],
    holes: Ring[],
  ): BoundaryLines => ({
    outOfBounds,
    outOfBoundsSources,
    innerOutOfBounds: [...holes, ...inner.map(({ ring }) => ring)],
    innerOutOfBoundsSources: [...holes.map(() => null), ...inner.map(({ source }) => source)],
  })
  const outerSources = outer.map(({ source }) => source)
  if (settings.boundaryStored) return linesOf(outerRings, outerSources, [])

  const canvas = innerCanvasBox(canvasSize)
  const wet = cleanRings([...waterRings, ...golf.hazards.map(({ ring }) => ring)])
  const region = inBoundsRegion(
    courseArea,
    cleanRings(input.houses).filter(ring => ring.some(point => isInBox(point, canvas))),
    input.fenceLines,
    boundaryReachM,
    canvasSize,
    input.roads,
  ).filter(({ points }) => ringArea(points) >= smallestRegionM2)
  const ringsAt = (depth: number) =>
    region.filter(ring => ring.depth === depth).map(({ points }) => points)
  const holes = ringsAt(1).filter(ring => !isUnderWater(ring, wet, courseArea))
  const holesIn = (rings: readonly Ring[]) =>
    holes.filter(([first]) => pointInAnyRing(first!, rings))
  const holeLines = golf.holes.flatMap(({ line }) => piecesInBox(line, canvas))

  if (outerRings.length > 0) {
    const widened = widenBoundary(outerRings, courseArea, holeLines, boundaryReachM)
    const sources =
      widened === outerRings ? outerSources : widened.map(ring => mostlyInside(ring, outerSources))
    return linesOf(widened, sources, holesIn(widened))
  }
  const outlines = ringsAt(0)
  const widened = widenBoundary(outlines, [], holeLines, boundaryReachM)
  return linesOf(
    widened,
    widened.map(() => null),
    widened === outlines ? holes : holesIn(widened),
  )
}

/** The source ring with the most nodes inside a widened line. */
function mostlyInside(ring: Ring, sources: readonly BoundarySource[]): BoundarySource | null {
  let most = 0
  let found: BoundarySource | null = null
  for (const source of sources) {
    const count = source.ring.filter(point => pointInRing(point, ring)).length
    if (count <= most) continue
    most = count
    found = { ring: source.ring, asMapped: false }
  }
  return found
}

/** The parts of a hole's line on the canvas; a node outside ends a part. */
function piecesInBox(line: Line, box: AxisBox): Line[] {
  const pieces: Line[] = [[]]
  for (const point of line) {
    if (isInBox(point, box)) pieces.at(-1)!.push(point)
    else pieces.push([])
  }
  return pieces.filter(piece => piece.length >= 2)
}

/**
 * Widens a boundary to take in the golf surfaces and holes that it leaves out. Returns the
 * very list it was given when there is nothing to take in.
 */
function widenBoundary(
  boundary: Ring[],
  courseArea: readonly Ring[],
  holeLines: readonly Line[],
  reach: number,
): Ring[] {
  if (boundary.length === 0) return boundary
  const isInside = (point: Point) => pointInAnyRing(point, boundary)
  const outside: Ring[] = []
  const partlyOutside: Ring[] = []
  for (const ring of cleanRings(courseArea)) {
    const inside = ring.filter(isInside).length
    if (inside < ring.length / 2) outside.push(ring)
    else if (inside < ring.length) partlyOutside.push(ring)
  }
  const corridors = bufferLines(
    holeLines.filter(line => line.length >= 2 && !densifyLine(line, holeTestStepM).every(isInside)),
    holeCorridorM,
  )
  const touched = [...partlyOutside, ...corridors]
  if (outside.length === 0 && touched.length === 0) return boundary
  return unionReaches(boundary, [
    { rings: outside, reachM: reach },
    { rings: touched, reachM: partlyOutsideReachM },
  ])
}
