/** Lays a draft's changes of water bodies onto the course's sources. */
import type { Point } from '../../geometry/point'
import type {
  PointList,
  PreparedSources,
  WaterRecord,
} from '../../sources/document/prepared-sources'
import { nearestPlace } from '../../sources/map/water-edges'
import { isWaterEdgeType } from '../../sources/map/water-tags'
import type { DraftChange, WaterField, WaterStretchChange } from '../changes/draft-change'

/** By water id, the latest value of each field that was set. */
export type WaterEdits = ReadonlyMap<string, Partial<Record<WaterField, string>>>
/** By water id, the latest change of each node and side. */
export type WaterStretchEdits = ReadonlyMap<string, ReadonlyMap<string, WaterStretchChange>>

export function waterEditsById(changes: readonly DraftChange[]): WaterEdits {
  const edits = new Map<string, Partial<Record<WaterField, string>>>()
  for (const change of changes) {
    if (change.op !== 'water') continue
    // Fields set earlier are spread first, so a later change replaces its own field and keeps the
    // others.
    edits.set(change.waterId, { ...edits.get(change.waterId), [change.field]: change.value })
  }
  return edits
}

export function waterStretchEditsById(changes: readonly DraftChange[]): WaterStretchEdits {
  const edits = new Map<string, Map<string, WaterStretchChange>>()
  for (const change of changes) {
    if (change.op !== 'waterStretch') continue
    const nodes = edits.get(change.waterId) ?? new Map()
    // The key is the exact place and side, such as '11,1,0'. A change without a side shares its
    // key with side 0. Places that differ slightly have keys of their own, so both changes are
    // applied, in order, even if they end at the same node.
    edits.set(change.waterId, nodes.set([...change.at, change.side ?? 0].join(), change))
  }
  return edits
}

export function applyWaterEdits(sources: PreparedSources, edits: WaterEdits): PreparedSources {
  return withPointLists(sources, list => {
    const edit = list.water?.id === undefined ? undefined : edits.get(list.water.id)
    if (!edit) return list
    // Values come from the server or from the choices of the studio.
    const water = { ...list.water, ...edit } as WaterRecord
    // `waterKind` repeats the kind beside the water record, so the two have to change together. An
    // edit of another field leaves it alone.
    return { ...list, water, ...(edit.kind && { waterKind: water.kind }) }
  })
}

export function applyWaterStretchEdits(
  sources: PreparedSources,
  edits: WaterStretchEdits,
): PreparedSources {
  const changed = new Map<string, PointList>()
  for (const [waterId, nodes] of edits) {
    // Several lists can belong to one water body, and the nearest node among all of them gets the
    // change. Lists without points are left out, which also ensures that withEdge has a stretch to
    // find.
    const lists = sources.pointLists.filter(
      ({ water, points }) => water?.id === waterId && points.length > 0,
    )
    for (const change of nodes.values()) {
      const places = lists.flatMap(list => list.points.map(at => ({ list, at })))
      const place = nearestPlace(places, change.at)
      if (!place) continue
      // Starting from the list as changed so far keeps earlier edits; taking `place.list` each
      // time would leave only the last one.
      const list = changed.get(place.list.id) ?? place.list
      changed.set(list.id, { ...list, water: withEdge(list, place.at, change) })
    }
  }
  return withPointLists(sources, list => changed.get(list.id) ?? list)
}

function withEdge(
  { water = {}, points }: PointList,
  node: Point,
  { side, edge }: WaterStretchChange,
): WaterRecord {
  const known = water.stretches ?? []
  // One side named, or one stretch with two banks, makes the water two-sided. This matters only
  // when stretches are laid out anew, one for each node; known stretches keep the banks they have.
  const isTwoSided = side !== undefined || known.some(({ banks }) => banks.length > 1)
  const stretches =
    known.length > 0
      ? [...known]
      : points.map((at): (typeof known)[number] => ({
          at,
          banks: isTwoSided ? [null, null] : [null],
        }))
  // The index is found by identity, so nearestPlace has to return the element itself and not a
  // copy.
  const index = stretches.indexOf(nearestPlace(stretches, node)!)
  const banks = [...stretches[index]!.banks]
  const bank = side ?? 0
  // Fills the gap before the wanted bank: for side 1, an empty list gets one null, and the edge
  // then goes to index 1.
  while (banks.length < bank) banks.push(null)
  const type = banks[bank]?.bank
  // A new edge keeps the bank type that was there. An edge that is null or not a known type clears
  // the whole bank, type included.
  banks[bank] = isWaterEdgeType(edge) ? { edge, ...(type && { bank: type }) } : null
  stretches[index] = { ...stretches[index]!, banks }
  return { ...water, stretches }
}

/** The same sources when nothing changes. */
function withPointLists(
  sources: PreparedSources,
  change: (list: PointList) => PointList,
): PreparedSources {
  // Lists are compared by identity, so `change` must return the list it was given when it has
  // nothing to alter. A copy would count as a change.
  const pointLists = sources.pointLists.map(change)
  return pointLists.every((list, index) => list === sources.pointLists[index])
    ? sources
    : { ...sources, pointLists }
}
