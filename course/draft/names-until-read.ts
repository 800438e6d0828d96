/**
 * The server names what a draft adds, and pages learn of those names by reading the course. An edit of
 * such a thing that was made before would be about something that nobody knows any more.
 */
import { isPlainObject } from '../catalogs/json-value'
import type { OsmTags } from '../catalogs/osm-element'
import { pointListRefsOf } from '../sources/document/source-refs'
import { isPlacedObjectTags } from '../sources/map/placed-objects'
import { mapOpsOnly } from './change-keys'
import type { MapBatchChange } from './draft-change'
import { batchesInForce, type MapHistory } from './map-history'
import { treeEditsOf } from './tree-tile-edits'

/** Stored as they are, under the names that the draft gave them. */
const keptSlots: ReadonlySet<string> = new Set(['groundSettings', 'referenceImages'])

/** The names that last until the course is read with these edits. */
export function namesUntilRead(map: MapHistory): readonly string[] {
  const changes = batchesInForce(map).flat()
  const shapes = mapOpsOnly(changes).flatMap(edit => {
    // Also the outline of a shape that has become another kind.
    if (edit.op === 'add' && !keptSlots.has(edit.slot)) {
      return [edit.unitId, ...pointListRefsOf(edit.value)]
    }
    // An object is named by its place and all else that is known of it.
    return edit.op === 'unit' && isPlacedObject(edit.value) ? edit.unitId : []
  })
  const trees = treeEditsOf(changes).flatMap(edit => {
    // A tree is named by its place.
    if (edit.op === 'move') return edit.id
    return ('ref' in edit && edit.ref) || []
  })
  const rocks = changes.flatMap(change =>
    change.op === 'rock' && change.edit.op === 'add' ? change.edit.ref : [],
  )
  return [...shapes, ...trees, ...rocks]
}

const isPlacedObject = (value: unknown) =>
  isPlainObject(value) && isPlacedObjectTags(value.tags as OsmTags)

/** Whether any of the changes is about one of these. */
export function isAboutAny(changes: readonly MapBatchChange[], names: readonly string[]): boolean {
  if (names.length === 0) return false
  const text = JSON.stringify(changes, (key, value) =>
    // Only the place in a list, which may be any.
    key === 'after' ? undefined : value,
  )
  // The trees of one filling have its name, and a number.
  return names.some(name => text.includes(`"${name}"`) || text.includes(`"${name}:`))
}
