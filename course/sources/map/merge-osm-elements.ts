/**
 * Joins the elements that several sources give for one layer. Elements with an id are told
 * apart by it; those without are compared by where they lie, and add their tags to the one
 * they repeat.
 */

import { isClosedRing, type OsmElement, osmPoints } from '../../catalogs/osm-element'
import { pointSegmentDistance, ringCentroid } from '../../geometry/canvas-geometry'
import { metresPerDegree, metresPerLonDegree } from '../../geometry/degree-length'
import type { Line, Point, Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { elementOsmRef } from './osm-ref'
import { ringMembers } from './ring-members'

const cellDegrees = 0.0005

const nodeReachM = 10
const lineReachM = 8
const sharedEdgeM = 1
/** How much of a shape must lie on the other for both to be one. */
const sharedPart = 0.8

type Entry = {
  kind: 'point' | 'line' | 'area'
  points: Line
  centre: Point
  /** Known once an area has been compared. */
  inner?: Point
  element: OsmElement
}

/** Elements that repeat another are dropped; the tags of the kept one may be replaced. */
export function mergeOsmElements(lists: readonly { elements: OsmElement[] }[]): {
  elements: OsmElement[]
} {
  const kept: OsmElement[] = []
  const seen = new Set<string>()
  const elements = lists.flatMap(list => list.elements)
  const grid = entryGrid(elements.filter(element => !hasId(element)))
  for (const element of elements) {
    if (hasId(element)) {
      const identity = elementOsmRef(element) ?? `${element.type}/${element.id}`
      if (seen.has(identity)) continue
      seen.add(identity)
    } else {
      const match = matchOf(element, grid.around)
      if (match) {
        if (element.tags) addMissingTags(match, element.tags)
        continue
      }
    }
    grid.add(element)
    kept.push(element)
  }
  return { elements: kept }
}

const hasId = ({ id }: OsmElement) => typeof id === 'number' || typeof id === 'string'

function addMissingTags(element: OsmElement, tags: NonNullable<OsmElement['tags']>) {
  const own = element.tags ?? {}
  const missing = Object.entries(tags).filter(
    ([key]) => key !== 'building' && !Object.hasOwn(own, key),
  )
  element.tags = { ...own, ...Object.fromEntries(missing) }
}

/**
 * The elements by place. Only the surroundings of the given ones are ever asked for, and those
 * are few, so everything elsewhere is passed over.
 */
function entryGrid(askedFor: readonly OsmElement[]) {
  const cells = new Map<number, Set<Entry>>()
  for (const element of askedFor) {
    for (const { points, centre } of entriesOf(element)) {
      for (const key of cellsAround([...points, centre])) cells.set(key, new Set())
    }
  }
  const add = (entry: Entry, point: Point) => cells.get(cellOf(point))?.add(entry)
  return {
    add(element: OsmElement) {
      if (cells.size === 0) return
      const node = nodePoint(element)
      if (node && !cells.has(cellOf(node))) return
      for (const entry of entriesOf(element)) {
        for (const point of entry.points) add(entry, point)
        add(entry, entry.centre)
      }
    },
    around(points: Line, kind: Entry['kind']): Entry[] {
      const found = new Set<Entry>()
      for (const key of cellsAround(points)) {
        for (const entry of cells.get(key) ?? []) if (entry.kind === kind) found.add(entry)
      }
      return [...found]
    },
  }
}

function cellsAround(points: Line): Set<number> {
  const keys = new Set<number>()
  for (const point of points) {
    const column = columnOf(point)
    const row = rowOf(point)
    for (const dx of [-1, 0, 1])
      for (const dy of [-1, 0, 1]) keys.add(cellKey(column + dx, row + dy))
  }
  return keys
}

const columnOf = ([lon]: Point) => Math.floor(lon / cellDegrees)
const rowOf = ([, lat]: Point) => Math.floor(lat / cellDegrees)

/** There are fewer than a million rows from pole to pole. */
const cellKey = (column: number, row: number) => column * 1_000_000 + row
const cellOf = (point: Point) => cellKey(columnOf(point), rowOf(point))

type Around = ReturnType<typeof entryGrid>['around']

function entriesOf(element: OsmElement): Entry[] {
  const node = nodePoint(element)
  if (node) return [{ kind: 'point', points: [node], centre: node, element }]
  const points = osmPoints(element.geometry)
  if (points.length >= 2) {
    if (isClosedRing(points)) return [areaEntry(points, element)]
    return [{ kind: 'line', points, centre: ringCentroid(points), element }]
  }
  return ringMembers(element).flatMap(member => {
    const ring = member.role === 'outer' ? osmPoints(member.geometry) : []
    return isClosedRing(ring) ? [areaEntry(ring, element)] : []
  })
}

function areaEntry(points: Ring, element: OsmElement): Entry {
  return { kind: 'area', points, centre: ringCentroid(points), element }
}

function nodePoint({ type, lat, lon }: OsmElement): Point | undefined {
  const isPlaced = type === 'node' && Number.isFinite(lon) && Number.isFinite(lat)
  return isPlaced ? [lon!, lat!] : undefined
}

/** Surely inside the ring, however it is bent: half way between the first two crossings of the ring with its middle latitude. */
function innerPoint(ring: Ring): Point {
  let south = Number.POSITIVE_INFINITY
  let north = Number.NEGATIVE_INFINITY
  for (const [, lat] of ring) {
    south = Math.min(south, lat)
    north = Math.max(north, lat)
  }
  const middle = (south + north) / 2
  const crossings = ring
    .flatMap(([lon, lat], index) => {
      const [previousLon, previousLat] = ring.at(index - 1)!
      if (lat > middle === previousLat > middle) return []
      return [previousLon + ((middle - previousLat) / (lat - previousLat)) * (lon - previousLon)]
    })
    .sort((a, b) => a - b)
  const [first, second] = crossings
  if (first === undefined || second === undefined) return ringCentroid(ring)
  return [(first + second) / 2, middle]
}

function matchOf(element: OsmElement, around: Around): OsmElement | undefined {
  const node = nodePoint(element)
  if (node) {
    return around([node], 'point').find(({ centre }) => nodeDistance(node, centre) < nodeReachM)
      ?.element
  }
  const points = osmPoints(element.geometry)
  if (points.length < 2) return undefined
  return isClosedRing(points) ? matchingArea(points, around) : matchingLine(points, around)
}

function matchingLine(line: Line, around: Around): OsmElement | undefined {
  const candidates = around(line, 'line')
  const near = line.filter(point =>
    candidates.some(candidate => isNearLine(point, candidate.points, lineReachM)),
  )
  return near.length >= line.length * sharedPart ? candidates[0]?.element : undefined
}

function matchingArea(ring: Ring, around: Around): OsmElement | undefined {
  const centre = ringCentroid(ring)
  const inner = innerPoint(ring)
  const probes = [...ring.slice(0, -1), centre]
  const candidates = around(probes, 'area')
  const same = candidates.find(entry => {
    const { points } = entry
    entry.inner ??= innerPoint(points)
    return (
      pointInRing(entry.inner, ring) ||
      pointInRing(inner, points) ||
      (liesOnEdges(ring, points) && liesOnEdges(points, ring))
    )
  })
  if (same) return same.element
  const overlapping = candidates.filter(({ points }) =>
    probes.some(probe => pointInRing(probe, points)),
  )
  const covered = probes.filter(probe =>
    overlapping.some(({ points }) => pointInRing(probe, points)),
  )
  return covered.length >= probes.length / 2 ? overlapping[0]?.element : undefined
}

function liesOnEdges(ring: Ring, other: Ring): boolean {
  const shared = ring.filter(point => isNearLine(point, other, sharedEdgeM))
  return shared.length >= ring.length * sharedPart
}

function isNearLine(point: Point, line: Line, reachM: number): boolean {
  const [lon, lat] = point
  const perLon = metresPerLonDegree(lat)
  const local = (p: Point): Point => [(p[0] - lon) * perLon, (p[1] - lat) * metresPerDegree]
  return line.some((end, index) => {
    const start = line[index - 1]
    return start && pointSegmentDistance([0, 0], local(start), local(end)) < reachM
  })
}

function nodeDistance([lon, lat]: Point, [entryLon, entryLat]: Point): number {
  const perLon = metresPerLonDegree(entryLat)
  return Math.hypot((lon - entryLon) * perLon, (lat - entryLat) * metresPerDegree)
}
