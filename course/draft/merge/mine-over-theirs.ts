/** Keeps the player's change where it clashes with somebody else's, who may have moved or deleted the thing. */
import { byId } from '../../basics/by-id'
import { isPlainObject } from '../../catalogs/json-value'
import type { PreparedSources } from '../../sources/document/prepared-sources'
import { treeIdAt } from '../../sources/trees/tree-tile-grid'
import type { CardRowLabels } from '../card/card-rows'
import { isSourceEdit } from '../changes/change-keys'
import type { DraftChange, LayoutOp, MapBatchChange, TreeEdit } from '../changes/draft-change'
import { isLayoutOp } from '../changes/layout-ops'
import { batchesInForce, mapHistoryOf } from '../changes/map-history'
import { type DraftContent, withMap, withSlot } from '../content/draft-content'
import { resolutionKey } from '../content/draft-lines'
import { treeEditsOf } from '../plants/tree-tile-edits'
import { mergeLayoutPair } from '../submit/compact-changes'
import { joinValues } from './joined-change'
import { canonicalTextOf } from './merge-drafts'

/**
 * `current` is what the server has now, and `earlier` the player's own edits of the map before this one. Null where
 * nothing is left that could be changed.
 */
function overTheirs(
  change: DraftChange,
  current: unknown,
  earlier: readonly MapBatchChange[] = [],
): DraftChange | null {
  if (change.op === 'layoutMove' && (current ?? null) === null) {
    const { kind, label, holeNumber, to: at, key } = change
    const pinDay = /^pin-\d+-([a-z]+)$/.exec(key)?.[1]
    return { op: 'layoutAdd', kind, label, holeNumber, at, ...(pinDay && { pinDay }) }
  }
  // Every pin has a day and a place on the green, so the pin is gone, and this doesn't say where it stood.
  if (change.op === 'layoutRetag' && !('target' in change) && (current ?? null) === null)
    return null
  if (change.op === 'unit' && change.from !== undefined && isPlainObject(current)) {
    return { ...change, value: joinValues(change.value, current, [change.from]) }
  }
  if ((change.op !== 'tree' && change.op !== 'rock') || !isPlainObject(current)) return change
  const theirs = current as TreeEdit
  if (theirs.op === 'remove' || theirs.op === 'areaRemove') return null
  if (change.op === 'rock') return change
  const { edit } = change
  if (theirs.op === 'move' && 'id' in edit) {
    // A tree goes by its place.
    return { op: 'tree', edit: { ...edit, id: treeIdAt(theirs.lon, theirs.lat) } }
  }
  // An area takes the place of all that was planted in it, which is theirs until the player has reshaped it.
  const isReshaped =
    theirs.op === 'area' &&
    theirs.polygons &&
    edit.op === 'area' &&
    !treeEditsOf(earlier).some(
      one => one.op === 'area' && one.areaId === edit.areaId && one.polygons,
    )
  return isReshaped ? { op: 'tree', edit: { ...edit, was: theirs.polygons } } : change
}

/** Whether somebody has taken away what it changes, as far as the card and the answer to the submit tell. */
export function isGone(
  change: DraftChange,
  current: unknown,
  { teeNames, yardageRows }: CardRowLabels,
): boolean {
  // A shape that somebody has given another type is a new one to the server, too.
  if (isSourceEdit(change)) return (current ?? true) === true
  if (change.op !== 'field') return overTheirs(change, current) === null
  const { table, rowId } = change
  return (
    (table === 'tees' && !teeNames.has(rowId)) || (table === 'hole_tees' && !yardageRows.has(rowId))
  )
}

/** The draft with this change as it holds over theirs. `sources` are the map as it is now. */
export function withMineOverTheirs(
  content: DraftContent,
  change: DraftChange,
  current: unknown,
  sources: PreparedSources | null,
): DraftContent {
  const made = batchesInForce(content.map).flat()
  const earlier = made.slice(0, Math.max(0, made.findIndex(isLike(change))))
  const theirs =
    change.op === 'unit' ? byId(sources?.units ?? []).get(change.unitId)?.value : current
  const mine = overTheirs(change, theirs, earlier) ?? change
  const overruled = new Map(content.overruled).set(resolutionKey(mine), { from: current })
  return { ...(mine === change ? content : withReplaced(content, change, mine)), overruled }
}

function isLike(change: DraftChange) {
  const textWithoutFrom = (one: DraftChange) =>
    canonicalTextOf({ ...one, from: undefined } as DraftChange)
  const text = textWithoutFrom(change)
  return (one: DraftChange) => textWithoutFrom(one) === text
}

function withReplaced(content: DraftContent, change: DraftChange, mine: DraftChange): DraftContent {
  if (change.op === 'layoutMove') {
    const { layout } = content.slots
    const ofIt = layout.filter(isLayoutOp).filter(one => 'key' in one && one.key === change.key)
    const add = ofIt.reduce((add, one) => mergeLayoutPair(add, one, new Map()), mine as LayoutOp)
    const others = layout.filter(one => !ofIt.includes(one as LayoutOp))
    return withSlot(content, 'layout', [add, ...others])
  }
  const isIt = isLike(change)
  const replaced = (one: MapBatchChange) => (isIt(one) ? (mine as MapBatchChange) : one)
  const batches = batchesInForce(content.map).map(batch => batch.map(replaced))
  return withMap(content, mapHistoryOf(batches))
}
