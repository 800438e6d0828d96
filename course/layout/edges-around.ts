/** Finds the outlines that lie edge to edge with others, without looking at the whole course. */
import { memoizePerRecord } from '../basics/memoize-per-record'
import type { SourceSlot } from '../catalogs/surfaces/source-slots'
import { boxesMeet, isInBox, ringBounds } from '../geometry/canvas-geometry'
import type { Point, Ring } from '../geometry/point'
import type { PointList, PreparedSources, SourceUnit } from '../sources/document/prepared-sources'
import { pointListRefsOf, unitAliasOf } from '../sources/document/source-refs'
import type { IncrementalSharedEdges } from './incremental-shared-edges'
import { pointKey, ringKeysOf, type SharedEdgeIndex } from './shared-edges'

/** Neighbours share their edges when they lie side by side in one of these. */
const edgeSlots: ReadonlySet<string> = new Set([
  'osmGolf.tees',
  'osmGolf.greens',
  'osmGolf.fairways',
  'osmGolf.bunkers',
  'osmGolf.roughs',
  'osmGolf.fringes',
  'osmGolf.paths',
  'osmGolf.hazards',
  'osmGolf.islands.fairways',
  'osmGolf.islands.tees',
  'osmGolf.islands.bunkers',
  'osmGolf.islands.fringes',
  'osmGolf.islands.greens',
  'osmGolf.courseBoundary',
  'osmCtx.waterRings',
  'osmCtx.waterIslandRings',
  'osmCtx.landcoverRings',
] satisfies SourceSlot[])

/** Drawn to fit its neighbours, which take no notice of it. */
const fittedSlot: SourceSlot = 'osmGolf.semiRoughs'

/** The point lists in those slots, as often as they are named. */
const edgeListIdsOf = memoizePerRecord((units: readonly SourceUnit[]): readonly string[] => {
  const aliased = new Map<string, unknown>()
  return units.flatMap(({ id, slot, value }) => {
    if (!edgeSlots.has(slot)) return []
    aliased.set(id, value)
    const alias = unitAliasOf(value)
    return pointListRefsOf(alias === null ? value : aliased.get(alias))
  })
})

const fittedListIdsOf = memoizePerRecord((units: readonly SourceUnit[]): ReadonlySet<string> => {
  const fitted = units.filter(({ slot }) => slot === fittedSlot)
  return new Set([...edgeListIdsOf(units), ...fitted.flatMap(unit => pointListRefsOf(unit.value))])
})

/** Whether others may share edges with this outline. */
export const canShareEdges = ({ units }: PreparedSources, list: PointList | undefined): boolean =>
  !!list && fittedListIdsOf(units).has(list.id)

const boxOf = memoizePerRecord(({ points }: PointList) => ringBounds(points))

/** Only what touches the rebuilt shapes can share an edge with them. */
export function edgesAround(
  { units, pointLists }: PreparedSources,
  rebuilt: readonly PointList[],
  /** Edits that follow each other look at much the same surroundings. */
  known: IncrementalSharedEdges,
): SharedEdgeIndex {
  const rebuiltBoxes = rebuilt.map(list => boxOf(list))
  const counts = new Map<string, number>()
  for (const id of edgeListIdsOf(units)) counts.set(id, (counts.get(id) ?? 0) + 1)
  const rings = pointLists.flatMap((list): Ring[] => {
    const count = counts.get(list.id)
    if (!count || !rebuiltBoxes.some(box => boxesMeet(box, boxOf(list)))) return []
    return Array.from({ length: count }, () => list.points)
  })
  return known.update(rings)
}

/**
 * The outlines that shared an edge with the changed one, or do so now: their curves along it
 * change too.
 */
export function neighboursOf(
  { units, pointLists }: PreparedSources,
  before: PointList | undefined,
  after: PointList | undefined,
): PointList[] {
  const moved = new Map<string, Point>()
  const [old, now] = [before, after].map(list => ringKeysOf(list?.points ?? []).edges)
  for (const [edges, others] of [
    [old!, now!],
    [now!, old!],
  ] as const) {
    for (const [key, ends] of edges) {
      if (!others.has(key)) for (const end of ends) moved.set(pointKey(end), end)
    }
  }
  const ids = fittedListIdsOf(units)
  const places = [...moved.values()]
  const reach = ringBounds(places)
  const keys = [...moved.keys()]
  return pointLists.filter(list => {
    if (!ids.has(list.id) || list === after) return false
    const box = boxOf(list)
    if (!boxesMeet(reach, box) || !places.some(place => isInBox(place, box))) return false
    const { points } = ringKeysOf(list.points)
    return keys.some(key => points.has(key))
  })
}
