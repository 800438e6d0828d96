/**
 * Union, intersection and difference of polygons with holes. The work is done on whole
 * numbers; corners that the operation did not make come back exactly as they went in, and the
 * result stands in a fixed order, so that equal shapes give equal results.
 */
import { Clipper64, ClipType, FillRule, PathType, type PolyPath64, PolyTree64 } from 'clipper2-ts'
import { closeRing, openRing } from './canvas-geometry'
import type { Point, Ring } from './point'
import { ringArea } from './ring-area'

/** The outer ring first, then its holes. */
export type Polygon = Ring[]

/** Steps per metre of the whole numbers. */
const polygonScale = 10000

const clipTypes = {
  union: ClipType.Union,
  intersection: ClipType.Intersection,
  difference: ClipType.Difference,
}

type WholePoint = { x: number; y: number }

/** Results have closed rings; outer rings have a positive signed area, holes a negative one. */
function polygonOp(
  operation: keyof typeof clipTypes,
  subject: readonly Polygon[],
  clip: readonly Polygon[],
  scale = polygonScale,
): Polygon[] {
  // Filled by toPath and read by toRing, so all input must be converted before any result is read.
  // Given corners that round to the same whole point share one entry: the later one wins, and clip
  // rings come after the subject.
  const givenPoints = new Map<string, Point>()
  const toPath = (ring: Ring, isOuter: boolean): WholePoint[] => {
    const path = ring.map(point => {
      const whole = { x: Math.round(point[0] * scale), y: Math.round(point[1] * scale) }
      givenPoints.set(`${whole.x},${whole.y}`, point)
      return whole
    })
    const [first] = path
    const last = path.at(-1)
    // Paths are closed without a repeated point. Comparing after rounding also catches ends that
    // differ by less than a step.
    if (path.length > 1 && first!.x === last!.x && first!.y === last!.y) path.pop()
    return turned(path, isOuter)
  }
  const toPaths = (polygons: readonly Polygon[]) =>
    polygons.flatMap(polygon => polygon.map((ring, index) => toPath(ring, index === 0)))

  const clipper = new Clipper64()
  clipper.addPaths(toPaths(subject), PathType.Subject)
  if (clip.length > 0) clipper.addPaths(toPaths(clip), PathType.Clip)
  const tree = new PolyTree64()
  // The positive rule fills places whose windings add up to more than zero, which is why toPath
  // turns outer rings to count +1 and holes -1. An island in a hole gives 1 - 1 + 1 = 1 and is
  // filled; two overlapping outer rings give 2 and merge.
  if (!clipper.execute(clipTypes[operation], FillRule.Positive, tree)) {
    throw new Error(`polygon ${operation} failed`)
  }

  const toRing = (path: WholePoint[], isOuter: boolean): Ring =>
    startingSmallest(
      turned(path, isOuter).map(({ x, y }): Point => {
        const given = givenPoints.get(`${x},${y}`)
        // A copy is handed out, so changing a result leaves the input as it was.
        return given ? [given[0], given[1]] : [x / scale, y / scale]
      }),
    )

  const polygons: Polygon[] = []
  // The tree alternates between outer rings and holes. What lies inside a hole is an outer ring
  // again and becomes a separate polygon.
  const readOuters = (parent: PolyPath64) => {
    for (const outer of childrenOf(parent)) {
      if (!outer.polygon || outer.polygon.length < 3) continue
      const holes: Ring[] = []
      for (const hole of childrenOf(outer)) {
        if (hole.polygon && hole.polygon.length >= 3) holes.push(toRing(hole.polygon, false))
        readOuters(hole)
      }
      polygons.push([toRing(outer.polygon, true), ...holes.sort(byFirstPoint)])
    }
  }
  readOuters(tree)
  // Islands were pushed before the polygon around them, so the order is settled only here.
  return polygons.sort((a, b) => byFirstPoint(a[0]!, b[0]!))
}

function childrenOf(path: PolyPath64): PolyPath64[] {
  return Array.from({ length: path.count }, (_, index) => path.child(index))
}

function turned(path: WholePoint[], isOuter: boolean): WholePoint[] {
  let doubleArea = 0
  let previous = path.at(-1)
  for (const point of path) {
    doubleArea += previous!.x * point.y - point.x * previous!.y
    previous = point
  }
  // The comparison with zero binds first: a path stays when being positive agrees with being
  // outer. Otherwise a reversed copy is returned and the given path is not changed.
  return doubleArea >= 0 === isOuter ? path : path.toReversed()
}

function startingSmallest(ring: Ring): Ring {
  let start = 0
  for (const [index, point] of ring.entries()) {
    if (comparePoints(point, ring[start]!) < 0) start = index
  }
  const [x, y] = ring[start]!
  // Expects an open ring with at least one point and closes it: [5, 5], [0, 0], [5, 0] becomes [0,
  // 0], [5, 0], [5, 5], [0, 0]. The closing point is a separate copy.
  return [...ring.slice(start), ...ring.slice(0, start), [x, y]]
}

function comparePoints(a: Point, b: Point): number {
  // Equal x values give 0, which lets y decide.
  return a[0] - b[0] || a[1] - b[1]
}

function byFirstPoint(a: Ring, b: Ring): number {
  return comparePoints(a[0]!, b[0]!)
}

function asPolygons(given: Polygon | readonly Polygon[]): readonly Polygon[] {
  // Tells the two forms apart by depth: three steps into a polygon stands a number, three steps
  // into a list of polygons a point. An empty list passes through as a list without polygons.
  return typeof given[0]?.[0]?.[0] === 'number' ? [given as Polygon] : (given as Polygon[])
}

export function unionPolygons(polygons: Polygon | readonly Polygon[], scale?: number): Polygon[] {
  return polygons.length === 0 ? [] : polygonOp('union', asPolygons(polygons), [], scale)
}

export function intersectPolygons(
  subject: Polygon | readonly Polygon[],
  clip: Polygon | readonly Polygon[],
  scale?: number,
): Polygon[] {
  return polygonOp('intersection', asPolygons(subject), asPolygons(clip), scale)
}

export function differencePolygons(
  subject: Polygon | readonly Polygon[],
  clip: Polygon | readonly Polygon[],
  scale?: number,
): Polygon[] {
  return polygonOp('difference', asPolygons(subject), asPolygons(clip), scale)
}

/** What is left of each feature outside the rings: none, one or several; holes are not kept. */
export function subtractRingsFromFeatures<F extends { points: Ring }>(
  features: readonly F[],
  rings: readonly Ring[],
  smallestArea = 1,
): F[] {
  // Each ring becomes an outer ring of its own, so none is taken for a hole in another, whichever
  // way it runs.
  const cutters = rings.filter(ring => ring.length >= 3).map(ring => [closeRing(ring)])
  if (cutters.length === 0) return [...features]
  // The cutters are merged once and serve for every feature.
  const cut = unionPolygons(cutters)
  // Features of fewer than three points are dropped here, though they are kept when there are no
  // cutters. Pieces are measured by their outer ring alone: a 10 by 10 feature with a cutter
  // wholly inside it still counts as 100.
  return features
    .filter(feature => feature.points.length >= 3)
    .flatMap(feature =>
      differencePolygons([closeRing(feature.points)], cut)
        .filter(([outer]) => ringArea(outer!) >= smallestArea)
        .map(([outer]) => ({ ...feature, points: openRing(outer!) })),
    )
}
