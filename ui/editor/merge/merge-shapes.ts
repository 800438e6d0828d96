/** Makes several areas of one surface into one that covers them all. */

import { surfaceWord } from '../../../course/catalogs/surfaces/surface-classes'
import { closeRing, pointSegmentDistance } from '../../../course/geometry/canvas-geometry'
import type { Line, Point, Ring } from '../../../course/geometry/point'
import { type Polygon, unionPolygons } from '../../../course/geometry/polygon-operations'
import { ringArea } from '../../../course/geometry/ring-area'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import {
  defaultTension,
  isClosed,
  isStraightSegment,
  straightPair,
  validControls,
} from '../bezier/bezier-controls'
import { pointDistance } from '../canvas/hit-tests'
import { seededControls } from '../new-shape'
import { newShapeOf } from '../shape-transforms'
import { EdgeGrid } from './edge-grid'
import { cleanRing, edgePosition, edgesOf, isBetween, snapRings } from './snap-rings'

/** In metres: gaps up to the first that leaves a single outline are closed. */
const mergeToleranceLadder = [0, 0.35, 0.75, 1.5]
const putBackTolerance = 0.05

export const canMerge = ([first, ...others]: readonly LayoutFeature[]) =>
  !!first &&
  others.length > 0 &&
  isClosed(first) &&
  others.every(shape => isClosed(shape) && shape.surface === first.surface)

/** The sources are the points that the outlines had before they became one. */
export function unionWithToleranceLadder(rings: readonly Ring[]): {
  rings: Ring[]
  sources: Point[]
} {
  let best: { rings: Ring[]; sources: Point[] } = { rings: [], sources: [] }
  let before: Point[] = []
  for (const tolerance of mergeToleranceLadder) {
    const snapped = snapRings(rings, tolerance).filter(ring => ring.length >= 3)
    const sources = snapped.flat()
    if (snapped.length < 2) return { rings: snapped, sources }
    // Where nothing moved, the union is the same again.
    if (sources.every((point, index) => point === before[index])) continue
    before = sources
    const united = unionPolygons(snapped.map(ring => [closeRing(ring)])).flatMap(outerRing)
    if (united.length > 0) best = { rings: united, sources }
    if (united.length === 1) break
  }
  return best
}

/** Holes are filled. */
function outerRing([outer]: Polygon): Ring[] {
  if (!outer || outer.length < 4) return []
  const ring = cleanRing(outer.filter(point => point.every(Number.isFinite)))
  return ring.length >= 3 ? [ring] : []
}

/** The union drops points on straight runs; those that were there before come back. */
export function reinsertSourcePoints(ring: Ring, sources: readonly Point[]): Ring {
  if (ring.length < 3) return ring
  const edges = edgesOf(ring)
  const grid = new EdgeGrid(edges, putBackTolerance)
  const onEdge = new Map<number, { point: Point; position: number }[]>()
  for (const point of sources) {
    for (const edge of grid.near(point)) {
      const [a, b] = edges[edge]!
      const position = edgePosition(point, a!, b!)
      const isOn =
        isBetween(position) &&
        pointSegmentDistance(point, a!, b!) <= putBackTolerance &&
        pointDistance(point, a!) > putBackTolerance &&
        pointDistance(point, b!) > putBackTolerance
      if (!isOn) continue
      const found = onEdge.get(edge)
      if (found) found.push({ point, position })
      else onEdge.set(edge, [{ point, position }])
    }
  }
  return cleanRing(
    ring.flatMap((start, index) => {
      const added = onEdge.get(index)?.sort((a, b) => a.position - b.position) ?? []
      return [start, ...added.map(({ point }) => point)]
    }),
  )
}

/** One outline that walks round all rings, there and back between them. */
export function bridgeRings(rings: readonly Ring[]): Ring | null {
  const [largest, ...others] = rings
    .map(ring => cleanRing(ring))
    .filter(ring => ring.length >= 3)
    .sort((a, b) => ringArea(b) - ringArea(a))
  if (!largest) return null
  return others.reduce((outline, ring) => {
    const [from, to] = nearestPair(outline, ring)
    const around = (points: Ring, start: number) => [
      ...points.slice(start),
      ...points.slice(0, start + 1),
    ]
    return cleanRing([...around(outline, from), ...around(ring, to)])
  }, largest)
}

function nearestPair(a: Ring, b: Ring): [number, number] {
  let nearest: [number, number] = [0, 0]
  let least = Number.POSITIVE_INFINITY
  // Plain numbers, for the millions of pairs that large outlines have.
  const bx = Float64Array.from(b, ([x]) => x)
  const by = Float64Array.from(b, ([, y]) => y)
  for (const [i, [ax, ay]] of a.entries()) {
    for (let j = 0; j < bx.length; j++) {
      const squared = (ax - bx[j]!) ** 2 + (ay - by[j]!) ** 2
      if (squared >= least) continue
      least = squared
      nearest = [i, j]
    }
  }
  return nearest
}

/** The shape in place of the selected ones, which come in the document's order; null for none. */
export function mergedShape(
  shapes: readonly LayoutFeature[],
  shapeCount: number,
): LayoutFeature | null {
  const outlines = shapes.map(({ points }) => points).filter(points => points.length >= 3)
  const [first] = shapes
  if (!first || outlines.length < 2) return null
  const { rings, sources } = unionWithToleranceLadder(outlines)
  const areas = rings.map(ring => reinsertSourcePoints(ring, sources))
  const points = bridgeRings(areas)
  if (!points || points.length < 3) return null
  const { surface, curveEnabled, curveMode, curveTension: tension = defaultTension } = first
  const hasHandles = curveEnabled && (curveMode === 'bezier' || curveMode === 'arc')
  // Curved, a car park would bulge over what lies round it.
  const isStraight = shapes.every(shape =>
    shape.points.every((_, i) => isStraightSegment(shape, i)),
  )
  const style = { edgeStyle: isStraight ? 'straight' : 'curved', tension } as const
  const controls =
    areas.length > 1
      ? controlsApart(points, areas, shapes, style)
      : seededControls(points, true, style)
  return {
    ...first,
    ...newShapeOf(...shapes),
    name: `${surfaceWord(surface)}_${shapeCount + 1}`,
    points,
    bezierControls: hasHandles ? controls : undefined,
  }
}

/**
 * Areas that lie apart keep their curves, and those that became one get new ones. The ways between them
 * are straight, so that nothing opens there.
 */
function controlsApart(
  points: Ring,
  areas: readonly Ring[],
  shapes: readonly LayoutFeature[],
  style: Parameters<typeof seededControls>[2],
): Line[] {
  const curves = new Map<string, Line>()
  const add = (ring: Ring, controls: readonly Line[]) => {
    for (const [index, [a, b]] of edgesOf(ring).entries()) {
      curves.set(`${a} ${b}`, controls[index]!)
      curves.set(`${b} ${a}`, controls[index]!.toReversed())
    }
  }
  for (const area of areas) add(area, seededControls(area, true, style))
  for (const shape of shapes) {
    const controls = validControls(shape)
    const isWhole = edgesOf(shape.points).every(([a, b]) => curves.has(`${a} ${b}`))
    if (controls && isWhole) add(shape.points, controls)
  }
  return edgesOf(points).map(([a, b]) => curves.get(`${a} ${b}`) ?? straightPair(a!, b!))
}
