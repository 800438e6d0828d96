/**
 * The ground that lies under everything else: the bands around the course and the ground
 * beneath its trees. Pine straw among them is kept back, because it is painted over the
 * mapped roughs.
 */
import { memoizePerRecord } from '../../basics/memoize-per-record'
import { classifySurface, surfaceWord } from '../../catalogs/surfaces/surface-classes'
import { surfacePalette } from '../../catalogs/surfaces/surface-palette'
import {
  boxesMeet,
  clipRingToBox,
  grownBox,
  innerCanvasBox,
  ringBounds,
} from '../../geometry/canvas-geometry'
import { MostlyInside } from '../../geometry/mostly-inside'
import type { Point, Ring } from '../../geometry/point'
import { subtractRingsFromFeatures } from '../../geometry/polygon-operations'
import { markTracedRing, ringShapeOf } from '../../sources/document/shape-provenance'
import { orderGroundBands } from '../../sources/map/ground-bands'
import type { GroundBandSource } from '../../sources/map/map-context'
import { addFeature, addLayer, type BuildContext } from '../build-context'
import {
  type FitContext,
  fitPolygonCurve,
  ringsWithSharedEdges,
  type SharedEdgeSources,
} from '../curve-fitting'
import type { LayoutOptions } from '../layout-options'
import { sharedEdgeIndex } from '../shared-edges'
import { desertCoverOf } from './desert-cover'
import type { GroundBandResult } from './ground-bands'
import { growRings } from './ring-buffers'

interface GroundShape {
  points: Ring
  surface: string
  ground?: unknown
  role?: string
}

interface GroundEntry {
  layer: string
  shapes: GroundShape[]
  /** Stands in front of the feature's number; made from the surface when missing. */
  prefix?: string
}

const treeGroundLayer = 'Tree Ground'
const treeRadiusM = 3
const treeCorners = 12
const leastTreeGrowthM = 0.25

export type ComputedGround = Pick<GroundBandResult, 'roughBands' | 'courseBuildingRough'>

export interface GroundLayerInput {
  options: Pick<
    LayoutOptions,
    | 'groundBands'
    | 'treeGroundBands'
    | 'groundMap'
    | 'treePoints'
    | 'treeGroundGrowth'
    | 'partOf'
    | 'memory'
    | keyof SharedEdgeSources
  >
  /** None when the course has no ground of its own. */
  computed: ComputedGround | null
  isTreeGroundStored: boolean
}

/** Gives the step that paints the pine straw. */
export function addGroundLayers(build: BuildContext, input: GroundLayerInput): () => void {
  const entries = groundEntries(build, input)
  if (entries.length === 0) return () => {}
  const rings = entries.flatMap(({ shapes }) => shapes.map(({ points }) => points))
  const { memory } = input.options
  const index = memory
    ? memory.groundEdges.update([...ringsBeside(rings, input.options), ...rings])
    : sharedEdgeIndex(build.sharedEdges, rings)
  const fitting = { sharedEdges: index, fits: build.fits }
  const addEntry = (entry: GroundEntry, place: number, pass: 'first' | 'later') => {
    const addCachedLayers = memory?.addGroundLayers ?? build.addCachedLayers
    const fitted = entry.shapes.map(({ points }) => points)
    const make = (_: BuildContext, own: GroundEntry) => addGroundLayer(build, own, fitting)
    addCachedLayers(build, `ground ${pass} ${place}`, make, entry, fitted)
  }
  const heldBack = new Set<GroundShape>()
  const pineStraw = new MostlyInside()
  const later: GroundEntry[] = []
  for (const entry of entries) {
    let run: GroundEntry | undefined
    for (const shape of entry.shapes) {
      const isPineStraw = shape.surface === 'pine_straw'
      if (isPineStraw) pineStraw.add(shape.points)
      else if (!pineStraw.holds(shape.points)) continue
      heldBack.add(shape)
      const name = entry.layer === treeGroundLayer ? 'Tree Pine Straw' : 'Pine Straw'
      const layer = isPineStraw ? name : `${name} Islands`
      if (run?.layer !== layer) {
        run = { ...entry, layer, shapes: [] }
        later.push(run)
      }
      run.shapes.push(shape)
    }
  }
  for (const [place, entry] of entries.entries()) {
    const shapes = entry.shapes.filter(shape => !heldBack.has(shape))
    addEntry({ ...entry, shapes }, place, 'first')
  }
  return () => {
    for (const [place, entry] of later.entries()) addEntry(entry, place, 'later')
  }
}

const boxOf = memoizePerRecord((ring: Ring) => ringBounds(ring))

/** Only shapes that reach the ground can have points in common with it. */
function ringsBeside(ground: readonly Ring[], course: SharedEdgeSources): Ring[] {
  const reach = grownBox(ringBounds(ground.flat()), 1)
  return ringsWithSharedEdges(course).filter(ring => boxesMeet(boxOf(ring), reach))
}

function addGroundLayer(
  build: BuildContext,
  { layer: layerName, shapes, prefix }: GroundEntry,
  fitting: FitContext,
): void {
  if (shapes.length === 0) return
  const layer = addLayer(build, layerName)
  const canvas = innerCanvasBox(build.canvasSize)
  for (const { points, surface, ground, role } of shapes) {
    const feature = addFeature(
      build,
      layer,
      number => `${prefix ?? `Course${surfaceWord(surface)}`}_${number}`,
      {
        ...classifySurface(surface),
        color: surfacePalette.get(surface) ?? '#115b13',
        ...fitPolygonCurve(points, canvas, fitting),
        renderType: 'polygon',
        ...desertCoverOf(surface, points, ground === 'scrub' ? 'scrub' : 'bare', build.settings),
      },
    )
    if (role) markTracedRing(feature, points, role)
  }
}

function groundEntries(build: BuildContext, input: GroundLayerInput): GroundEntry[] {
  const { options, computed } = input
  const { groundStored } = build.settings
  const stored = orderGroundBands(options.groundBands ?? [])
  const storedShapes = withRole(stored, 'ground-band')
  const layer = options.groundMap ? 'Course Ground' : 'Course Rough'
  const entries: GroundEntry[] = []
  if (groundStored || !computed) entries.push({ layer, shapes: storedShapes })
  else {
    const bands = computed.roughBands.map(band => ({
      ...band,
      role: band.band === 'rough' ? 'rough-band' : 'native-band',
    }))
    const shapes =
      stored.length === 0 ? bands : [...besideDrawnShapes(bands, stored), ...storedShapes]
    entries.push(
      { layer, shapes },
      {
        layer: 'Course Building Rough',
        shapes: computed.courseBuildingRough.map(points => ({ points, surface: 'rough' })),
        prefix: 'CourseBuildingRough',
      },
    )
  }
  if (!options.partOf) {
    const storedTrees = withRole(options.treeGroundBands ?? [], 'stored-tree-ground')
    const isComputed = !input.isTreeGroundStored && storedTrees.length === 0
    const trees = isComputed ? treeGround(build, options) : []
    const shapes = [
      ...(stored.some(band => ringShapeOf(band.points)) ? besideDrawnShapes(trees, stored) : trees),
      ...storedTrees,
    ]
    entries.push({ layer: treeGroundLayer, shapes, prefix: 'TreeGround' })
  }
  return entries.filter(({ shapes }) => shapes.length > 0)
}

function withRole(bands: readonly GroundBandSource[], role: string): GroundShape[] {
  return bands.map(({ points, surface, ground }) => ({ points, surface, ground, role }))
}

/** Worked-out ground gives way to drawn shapes; bands stored without shapes replace it whole. */
function besideDrawnShapes(
  computed: readonly GroundShape[],
  stored: readonly GroundBandSource[],
): GroundShape[] {
  if (computed.length === 0 || !stored.some(band => ringShapeOf(band.points))) return []
  return subtractRingsFromFeatures(
    computed,
    stored.map(({ points }) => points),
  )
}

function treeGround(
  { settings, canvasSize }: BuildContext,
  { treePoints, treeGroundGrowth }: GroundLayerInput['options'],
): GroundShape[] {
  const { surface, paddingM } = settings.treeGround()
  if (!surface || !treePoints) return []
  const reach = treeRadiusM + paddingM
  const isNear = (value: number) => value >= -reach && value <= canvasSize + reach
  const crowns = treePoints()
    .filter(([x, y]) => isNear(x) && isNear(y))
    .map(([x, y]) =>
      Array.from({ length: treeCorners }, (_, corner): Point => {
        const angle = (corner * 2 * Math.PI) / treeCorners
        return [x + treeRadiusM * Math.cos(angle), y + treeRadiusM * Math.sin(angle)]
      }),
    )
  const growth = Math.max(paddingM, leastTreeGrowthM)
  const grown = treeGroundGrowth
    ? treeGroundGrowth.buffer(crowns, growth)
    : growRings(crowns, growth)
  const canvas = innerCanvasBox(canvasSize)
  return grown
    .map(ring => clipRingToBox(ring, canvas))
    .filter(ring => ring.length >= 3)
    .map(points => ({ points, surface, role: 'tree-ground' }))
}
