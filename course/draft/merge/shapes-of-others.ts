/**
 * A draft names shapes by their ids. Where others have given one that it deletes another type meanwhile, or split it,
 * this has what has become of it deleted instead: the player still sees it gone, and is asked as it is submitted. An object
 * that others have turned or moved has another id as well. A page that was closed meanwhile can't tell what lay there.
 */
import { byId } from '../../basics/by-id'
import { pointInRing } from '../../geometry/point-in-ring'
import { poleOfInaccessibility } from '../../geometry/pole-of-inaccessibility'
import { once } from '../../once'
import type { PreparedSources, SourceUnit } from '../../sources/document/prepared-sources'
import { pointListRefsOf } from '../../sources/document/source-refs'
import type { MapBatchChange } from '../changes/draft-change'
import type { MapBatch } from '../changes/map-history'
import { pointUnitRows } from '../shapes/row-edits'

/** Gives the same batch where nothing is to change. `before` and `now` are the map as it was read, and is read now. */
export function followShapesOfOthers(before: PreparedSources, now: PreparedSources) {
  const [was, is] = [byId(before.units), byId(now.units)]
  const outlineOf = ({ pointLists }: PreparedSources, unit?: SourceUnit) =>
    byId(pointLists).get(pointListRefsOf(unit?.value)[0] ?? '')?.points
  const added = once(() =>
    now.units.flatMap(unit => {
      const ring = was.has(unit.id) ? undefined : outlineOf(now, unit)
      return ring && ring.length > 2 ? { id: unit.id, at: poleOfInaccessibility(ring) } : []
    }),
  )
  const rowsBefore = once(() => pointUnitRows(before))
  const objects = once(
    () => new Map(Array.from(pointUnitRows(now), ([id, { row }]) => [row.id, id])),
  )
  /** An object that stands on a point is another unit once somebody has changed it. */
  const sameObject = (id: string): string => {
    const rowId = is.has(id) ? undefined : rowsBefore().get(id)?.row.id
    return (rowId && objects().get(rowId)) ?? id
  }
  const heirsOf = (id: string): readonly string[] => {
    const object = sameObject(id)
    if (object !== id) return [object]
    const ring = is.has(id) ? undefined : outlineOf(before, was.get(id))
    const heirs = ring ? added().filter(({ at }) => pointInRing(at, ring)) : []
    return heirs.length > 0 ? heirs.map(one => one.id) : [id]
  }
  return (batch: MapBatch): MapBatch => {
    const isGone = (edit: MapBatchChange) =>
      (edit.op === 'remove' && heirsOf(edit.unitId)[0] !== edit.unitId) ||
      (edit.op === 'unit' && sameObject(edit.unitId) !== edit.unitId)
    // With another type of the player's own, nobody could put that anywhere.
    const isRetyped = batch.some(
      edit => edit.op === 'add' && pointListRefsOf(edit.value).length > edit.pointLists.length,
    )
    if (isRetyped || !batch.some(isGone)) return batch
    return batch.flatMap((edit): MapBatchChange | readonly MapBatchChange[] => {
      if (edit.op === 'unit') return { ...edit, unitId: sameObject(edit.unitId) }
      if (edit.op === 'remove') return heirsOf(edit.unitId).map(unitId => ({ ...edit, unitId }))
      const isInPlace = edit.op === 'add' && edit.insteadOf
      return isInPlace ? { ...edit, insteadOf: edit.insteadOf!.flatMap(heirsOf) } : edit
    })
  }
}
