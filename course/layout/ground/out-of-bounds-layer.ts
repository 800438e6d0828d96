/*
 * Draws the out-of-bounds polygons of a course. It first gathers rings from backgrounds,
 * worked-out lines or mapped boundaries, each with its mode and source, and then gives each a
 * shape: unchanged, fitted as a curve, or snapped to nearby fences. Each shape becomes a feature
 * of one layer, which is added only when there is a ring to draw. Features with a source are
 * marked with its ring, so the drawn shape can be traced to it. Fence grids are shared between the
 * rings, and through the memory option they can be kept between calls.
 */
import { memoizePerRecord } from '../../basics/memoize-per-record'
import { surfacePalette } from '../../catalogs/surfaces/surface-palette'
import { innerCanvasBox, isInBox } from '../../geometry/canvas-geometry'
import { cleanRing } from '../../geometry/clean-ring'
import type { Line, Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { SegmentGrid } from '../../geometry/segment-grid'
import { snapRingToFences } from '../../geometry/snap-ring'
import {
  isInnerBoundary,
  isPlayerBoundary,
  markTracedRing,
  ringCurveOf,
  ringPointListId,
} from '../../sources/document/shape-provenance'
import type { OsmGolf } from '../../sources/map/map-context'
import { addFeature, addLayer, type BuildContext } from '../build-context'
import { type CurveFit, fitPolygonCurve } from '../curve-fitting'
import type { LayoutOptions } from '../layout-options'
import type { BoundaryLines, BoundarySource } from './ground-bands'

interface BoundaryRing {
  ring: Ring
  isInner: boolean
  /** Missing for the outline of a background, which is drawn as it is. */
  follows?: 'fences'
  /**
   * With `asMapped` set, the source's own ring is drawn in place of `ring`.
   */
  source?: BoundarySource | null
  /**
   * The reason shown for a boundary that is not in play; its presence marks the feature.
   */
  notPlayed?: string
}

interface OutOfBoundsInput {
  options: Pick<
    LayoutOptions,
    | 'osmGolf'
    | 'partOf'
    | 'infrastructureLines'
    | 'yardFenceLines'
    | 'unplayedBoundaries'
    | 'memory'
  >
  backgroundRings: readonly Ring[]
  /** Worked out round the golf of a whole course; without them, the mapped ones are drawn. */
  lines: BoundaryLines | null
}

/**
 * In metres, the reach for snapping to infrastructure fences, except for lines drawn by a player.
 */
export const fenceReachM = 3
/** For a line that a player drew, and for fences that were placed by hand. */
const closeReachM = 0.05

/** The fences of the yards stay the same through all edits of a course. */
const yardGridOf = memoizePerRecord((lines: readonly Line[]) => new SegmentGrid(lines, closeReachM))

export function addOutOfBoundsLayer(build: BuildContext, input: OutOfBoundsInput): void {
  const boundaries = boundaryRings(build, input)
  if (boundaries.length === 0) return
  const { infrastructureLines = [], yardFenceLines = [], memory } = input.options
  const layer = addLayer(build, 'Out of Bounds')

  // Railways and power lines are no fences, so boundaries are not pulled onto them.
  const fences = infrastructureLines
    .filter(({ surface }) => surface !== 'railway' && surface !== 'power_line')
    .map(({ points }) => points)
  const newGrids = () => new Map<number, SegmentGrid>()
  // Without a memory the map lasts for this call, which still lets all rings share their grids.
  const grids = memory?.keep('fences', newGrids, { fences }) ?? newGrids()
  // A grid is built for one reach, so each reach gets its own on first use.
  const fencesWithin = (reachM: number) => {
    const grid = grids.get(reachM) ?? new SegmentGrid(fences, reachM)
    grids.set(reachM, grid)
    return grid
  }

  const shapeOf = ({ ring, source, follows }: BoundaryRing): CurveFit => {
    if (!follows) return { points: ring, curveEnabled: false }
    const drawn = source?.asMapped ? source.ring : ring
    // A ring that carries a curve keeps it and is not snapped to fences.
    if (ringCurveOf(drawn)) {
      return fitPolygonCurve(drawn, canvasBoxAround(drawn, build.canvasSize), build)
    }
    // A player's line moves by no more than the close reach, so it stays where it was drawn; other
    // rings may follow a fence up to 3 m away.
    const isPlayers = source ? isPlayerBoundary(source.ring) : false
    const snapped = snapRingToFences(
      drawn,
      fencesWithin(isPlayers ? closeReachM : fenceReachM),
      yardGridOf(yardFenceLines),
    )
    // When snapping gives no ring, the drawn one is used.
    return { points: cleanRing(snapped ?? drawn), curveEnabled: false }
  }

  for (const boundary of boundaries) {
    const { isInner, notPlayed, source } = boundary
    const feature = addFeature(build, layer, number => `OutOfBounds_${number}`, {
      surface: 'out_of_bounds',
      color: surfacePalette.get('out_of_bounds') ?? '#ffffff',
      renderType: 'polygon',
      ...shapeOf(boundary),
      ...(isInner && { outOfBoundsMode: 'inner' }),
      ...(notPlayed && { notPlayed }),
    })
    if (source) markTracedRing(feature, source.ring, 'course-boundary')
  }
}

/** None for a ring that leaves the canvas: its curve may then do so too. */
function canvasBoxAround(ring: Ring, canvasSize: number) {
  const canvas = innerCanvasBox(canvasSize)
  return ring.every(point => isInBox(point, canvas)) ? canvas : null
}

/**
 * Worked-out lines replace the mapped boundaries altogether. Background rings replace just the
 * outer ones, so inner boundaries are still drawn beside them. The result runs outer, inner, then
 * not played, which is also the order the features are added in.
 */
function boundaryRings(
  { settings }: BuildContext,
  { options, backgroundRings, lines }: OutOfBoundsInput,
): BoundaryRing[] {
  const { osmGolf: golf, partOf, unplayedBoundaries } = options
  // The settings are asked by the ring's id and given the ring's own mode, so a choice made for
  // this boundary can turn inner into outer or back.
  const asMapped = (ring: Ring): BoundaryRing => ({
    ring,
    isInner:
      settings.boundaryMode(ringPointListId(ring), isInnerBoundary(ring) ? 'inner' : 'outer') ===
      'inner',
    follows: 'fences',
    source: { ring, asMapped: true },
  })
  // Sources pair with rings by index, so both lists must keep the same order. A ring without a
  // source is snapped with the wide reach and its feature is not marked.
  const workedOut = (
    rings: readonly Ring[] = [],
    sources: readonly (BoundarySource | null)[] = [],
    isInner = false,
  ) =>
    rings.map(
      (ring, index): BoundaryRing => ({ ring, isInner, follows: 'fences', source: sources[index] }),
    )
  const mapped = lines ? [] : (golf?.courseBoundary ?? []).map(asMapped)
  const outer =
    backgroundRings.length > 0
      ? backgroundRings.map((ring): BoundaryRing => ({ ring, isInner: false }))
      : [
          ...workedOut(lines?.outOfBounds, lines?.outOfBoundsSources),
          ...mapped.filter(({ isInner }) => !isInner),
        ]
  return [
    ...outer,
    ...workedOut(lines?.innerOutOfBounds, lines?.innerOutOfBoundsSources, true),
    ...mapped.filter(({ isInner }) => isInner),
    ...(unplayedBoundaries ? notPlayedRings(golf, partOf?.around.osmGolf, asMapped) : []),
  ]
}

function notPlayedRings(
  golf: OsmGolf | null | undefined,
  whole: OsmGolf | null | undefined,
  asMapped: (ring: Ring) => BoundaryRing,
): BoundaryRing[] {
  // For a part of a course the holes of the whole are tested, so a boundary round holes outside
  // the part still counts as holding holes.
  const holeLines: Line[] = ((whole ?? golf)?.holes ?? []).map(({ line }) => line)
  return (golf?.otherBoundaries ?? []).map(ring => {
    // One point of a hole's line inside the ring is enough; a line that crosses the ring with no
    // point in it does not count.
    const hasHole = holeLines.some(line => line.some(point => pointInRing(point, ring)))
    return {
      ...asMapped(ring),
      notPlayed: hasHole
        ? 'Not played here: another line is used for these holes'
        : 'Not played here: it holds no hole of this course',
    }
  })
}
