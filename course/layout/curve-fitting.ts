/**
 * Turns the rings and lines of a course into Bezier paths. Two shapes with a common edge get
 * the same curve along it, so that no gap opens between them, and a curve that a player saved
 * is kept for as long as it fits its ring.
 */

import { catmullRomControls } from '../geometry/bezier'
import { clampToBox, ringBounds, samePoint } from '../geometry/canvas-geometry'
import { cleanRing } from '../geometry/clean-ring'
import { fitBezierControls } from '../geometry/fit-bezier-controls'
import { offsetRing } from '../geometry/offset-ring'
import type { AxisBox, Line, Point, Ring } from '../geometry/point'
import { simplifyRing } from '../geometry/simplify-line'
import type { CurveRecord } from '../sources/document/prepared-sources'
import { ringCurveOf, sameRingPoints, sourceRingOf } from '../sources/document/shape-provenance'
import type { OsmCtx, OsmGolf } from '../sources/map/map-context'
import { outlineShape } from './areas/outline-shape'
import { IncrementalSharedEdges } from './incremental-shared-edges'
import type { LayoutFeature } from './layout-document'
import {
  isSharedEdge,
  type SharedEdgeIndex,
  sharedEdgeControls,
  sharedEdgeIndex,
  sharedPointsOf,
  simplifyAroundSharedPoints,
} from './shared-edges'

export type CurveFit = Pick<
  LayoutFeature,
  'points' | 'curveEnabled' | 'curveMode' | 'bezierControls' | 'nodeTypes'
>

const tolerance = 0.5

/**
 * Fits of the builds before, by the ring that each one's own was cut from. A fit holds while the
 * points and what is shared of them stay the same.
 */
export type FitMemory = WeakMap<Ring, KeptFit>

interface KeptFit {
  cleaned: Ring
  settings: string
  shared: string
  fit: CurveFit
  /** The index that it was last found to fit, and that index's version. */
  index: SharedEdgeIndex
  version: number
}

/** What the curves of a build have in common. */
export interface FitContext {
  /** Every polygon is fitted against these. */
  readonly sharedEdges: SharedEdgeIndex
  readonly fits?: FitMemory
}

/** The nodes with their saved curve, unless it was saved for another number of nodes. */
function savedCurveFor(
  nodes: Ring,
  saved: CurveRecord | null | undefined,
  closed: boolean,
): CurveFit | undefined {
  if (!saved) return undefined
  const { curveEnabled, curveMode, bezierControls, nodeTypes } = saved
  const segments = closed ? nodes.length : nodes.length - 1
  const needsControls = curveMode ? curveMode !== 'catmull-rom' : bezierControls !== undefined
  if (curveEnabled && needsControls && bezierControls?.length !== segments) return undefined
  if (nodeTypes && nodeTypes.length !== nodes.length) return undefined
  return {
    points: nodes,
    curveEnabled,
    ...(curveMode && { curveMode: curveMode as CurveFit['curveMode'] }),
    ...(bezierControls && {
      bezierControls: bezierControls.map(entry => entry.map(([x, y]): Point => [x, y])),
    }),
    ...(nodeTypes && { nodeTypes: [...nodeTypes] as CurveFit['nodeTypes'] }),
  }
}

/** Keeps a curve inside the bounds; it leaves them only where its own nodes lie outside. */
function clampControls(controls: Line, a: Point, b: Point, bounds: AxisBox): Line {
  const ends = ringBounds([a, b])
  const box = {
    minX: Math.min(bounds.minX, ends.minX),
    minY: Math.min(bounds.minY, ends.minY),
    maxX: Math.max(bounds.maxX, ends.maxX),
    maxY: Math.max(bounds.maxY, ends.maxY),
  }
  return controls.map(point => clampToBox(point, box))
}

function bezierFit(points: Ring, controls: Line[], bounds: AxisBox | null | undefined): CurveFit {
  return {
    points,
    curveEnabled: true,
    curveMode: 'bezier',
    bezierControls: bounds
      ? controls.map((entry, index) =>
          clampControls(entry, points[index]!, points[(index + 1) % points.length]!, bounds),
        )
      : controls,
  }
}

function straightFit(cleaned: Line, given: Line, fewest: number): CurveFit {
  return { points: cleaned.length < fewest ? given : cleaned, curveEnabled: false }
}

/** Without a build the ring is fitted as if it stood alone. */
export function fitPolygonCurve(
  ring: Ring,
  bounds?: AxisBox | null,
  build?: FitContext,
  noSmoothing = false,
): CurveFit {
  const cleaned = cleanRing(ring)
  const saved = savedCurveFor(cleaned, ringCurveOf(ring), true)
  if (saved) return saved
  const { sharedEdges: index = null, fits } = build ?? {}
  if (!fits || !index) return fitCleanRing(ring, cleaned, bounds, index, noSmoothing)
  const settings = JSON.stringify([bounds, noSmoothing])
  const source = sourceRingOf(ring)
  const known = fits.get(source)
  const isSameRing = known?.settings === settings && sameRingPoints(known.cleaned, cleaned)
  const version = index instanceof IncrementalSharedEdges ? index.version : 0
  if (
    isSameRing &&
    known.index === index &&
    index instanceof IncrementalSharedEdges &&
    index.isAsAt(known.version, [known.cleaned])
  ) {
    return known.fit
  }
  const shared = JSON.stringify(sharedPointsOf(cleaned, index))
  const fit =
    isSameRing && known.shared === shared
      ? known.fit
      : fitCleanRing(ring, cleaned, bounds, index, noSmoothing)
  fits.set(source, { cleaned, settings, shared, fit, index, version })
  return fit
}

function fitCleanRing(
  ring: Ring,
  cleaned: Ring,
  bounds: AxisBox | null | undefined,
  index: SharedEdgeIndex | null,
  noSmoothing: boolean,
): CurveFit {
  const points = index
    ? simplifyAroundSharedPoints(cleaned, tolerance, index)
    : simplifyRing(cleaned, tolerance)
  if (points.length < 3) return straightFit(cleaned, ring, 3)

  const nextOf = (segment: number) => points[(segment + 1) % points.length]!
  const isShared = points.map(
    (point, segment) => index !== null && isSharedEdge(index, point, nextOf(segment)),
  )
  const smooth = !noSmoothing && points.length > 4
  if (!smooth && !isShared.includes(true)) return { points, curveEnabled: false }

  let controls: Line[] = smooth ? catmullRomControls(points, true) : points.map(() => [])
  controls = controls.map((entry, segment) =>
    index && isShared[segment]
      ? sharedEdgeControls(index, points[segment]!, nextOf(segment))
      : entry,
  )
  if (smooth) {
    controls = fitBezierControls(points, controls, cleaned, segment => isShared[segment]!)
  }
  return bezierFit(points, controls, bounds)
}

export function fitTeeCurve(ring: Ring, bounds?: AxisBox | null): CurveFit {
  const cleaned = cleanRing(ring)
  const saved = savedCurveFor(cleaned, ringCurveOf(ring), true)
  if (saved) return saved
  const shape = outlineShape(ring, tolerance)
  return shape
    ? bezierFit(shape.points, shape.bezierControls, bounds)
    : straightFit(cleaned, ring, 3)
}

/** The fit grown outward on all sides, such as the collar of a green. */
export function fitOffsetBand(
  fit: CurveFit,
  distance: number,
  bounds?: AxisBox | null,
): CurveFit | undefined {
  const grown = offsetRing(fit.points, distance)
  if (grown?.length !== fit.points.length) return undefined
  const points = bounds ? grown.map(point => clampToBox(point, bounds)) : grown
  const { curveEnabled, curveMode } = fit
  const band: CurveFit = { points, curveEnabled, ...(curveMode && { curveMode }) }
  if (curveEnabled) {
    const controls = fitBezierControls(points, catmullRomControls(points, true), points)
    band.bezierControls = bounds
      ? controls.map(entry => entry.map(point => clampToBox(point, bounds)))
      : controls
  }
  return band
}

export function fitLineCurve(line: Line, bounds?: AxisBox | null): CurveFit {
  const nodes = line.filter((point, index) => index === 0 || !samePoint(point, line[index - 1]!))
  const saved = savedCurveFor(nodes, ringCurveOf(line), false)
  if (saved) return saved
  if (nodes.length < 3) return straightFit(nodes, line, 2)
  return bezierFit(nodes, catmullRomControls(nodes, false), bounds)
}

export type SharedEdgeSources = {
  osmGolf?: Partial<OsmGolf> | null
} & Partial<Pick<OsmCtx, 'waterRings' | 'waterIslandRings' | 'landcoverRings'>>

/** The shared edges of all areas of a course that may lie side by side. */
export function courseSharedEdges(sources: SharedEdgeSources): SharedEdgeIndex {
  return sharedEdgeIndex(null, ringsWithSharedEdges(sources))
}

export function ringsWithSharedEdges({
  osmGolf: golf,
  waterRings = [],
  waterIslandRings = [],
  landcoverRings = [],
}: SharedEdgeSources): Ring[] {
  const surfaces = [
    golf?.tees,
    golf?.greens,
    golf?.fairways,
    golf?.bunkers,
    golf?.roughs,
    golf?.fringes,
    golf?.paths,
    golf?.hazards?.flatMap(({ ring, holes = [] }) => [ring, ...holes]),
    ...Object.values(golf?.islands ?? {}),
    golf?.courseBoundary,
  ]
  return [
    ...surfaces.flatMap(rings => rings ?? []),
    ...waterRings,
    ...waterIslandRings,
    ...landcoverRings.map(({ points }) => points),
  ]
}
