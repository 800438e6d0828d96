/** Merges the changes of one element on a hole, or of one value of a water, into one, as they are submitted. */
import { waterKey } from '../changes/change-keys'
import type {
  DraftChange,
  LayoutAdd,
  LayoutMove,
  LayoutOp,
  LayoutRetag,
  WaterChange,
} from '../changes/draft-change'
import {
  applyRetag,
  isLayoutOp,
  layoutElementKey,
  mergePinFields,
  resolveRenamedTarget,
} from '../changes/layout-ops'

/** `indexes` tells which of the given changes it was made from. */
export type MergedChange = { change: DraftChange; indexes: number[] }

/** Refs of pins that a later addition replaced, each with the later one's. */
type ReplacedRefs = Map<string, string>

export function compactChanges(changes: readonly DraftChange[]): MergedChange[] {
  const merged: MergedChange[] = []
  const byElement = new Map<string, MergedChange>()
  const refs: ReplacedRefs = new Map()
  for (const [index, change] of changes.entries()) {
    const key = layoutElementKey(change) ?? waterKey(change)
    const earlier = key === null ? undefined : byElement.get(key)
    if (earlier) {
      earlier.change = isLayoutOp(change)
        ? mergeLayoutPair(earlier.change as LayoutOp, change, refs)
        : ({ ...change, from: (earlier.change as WaterChange).from } as WaterChange)
      earlier.indexes.push(index)
      continue
    }
    const entry = { change, indexes: [index] }
    merged.push(entry)
    if (key !== null) byElement.set(key, entry)
  }
  return merged.map(({ change, indexes }) => ({
    change: isLayoutOp(change) ? resolveRenamedTarget(change, refs) : change,
    indexes,
  }))
}

export function mergeLayoutPair(earlier: LayoutOp, later: LayoutOp, refs: ReplacedRefs): LayoutOp {
  switch (later.op) {
    case 'layoutRemove':
      // The removal names the old element; the addition takes its place.
      return earlier.op === 'layoutAdd' ? earlier : later
    case 'layoutAdd':
      return addAfter(earlier, later, refs)
    case 'layoutMove':
      return moveAfter(earlier, later)
    case 'layoutRetag':
      return retagAfter(earlier, later)
  }
}

function addAfter(earlier: LayoutOp, add: LayoutAdd, refs: ReplacedRefs): LayoutOp {
  if (earlier.op === 'layoutRemove') return add
  if (earlier.op === 'layoutAdd') {
    const ref = add.ref ?? earlier.ref
    const target = add.target ?? earlier.target
    if (earlier.ref && ref && earlier.ref !== ref) refs.set(earlier.ref, ref)
    return { ...add, ...(ref && { ref }), ...(target && { target }) }
  }
  const { kind, label, holeNumber, at, target } = add
  const before = earlier.op === 'layoutMove' ? earlier.retag : earlier
  const retag = mergePinFields(before, target ? { target } : undefined)
  return {
    op: 'layoutMove',
    key: earlier.key,
    kind,
    label,
    holeNumber,
    to: at,
    ...(earlier.op === 'layoutMove' && earlier.from && { from: earlier.from }),
    ...(retag && { retag }),
  }
}

function moveAfter(earlier: LayoutOp, move: LayoutMove): LayoutOp {
  switch (earlier.op) {
    case 'layoutRemove':
      return earlier
    case 'layoutAdd': {
      const moved = { ...earlier, at: move.to }
      return move.retag ? applyRetag(moved, move.retag) : moved
    }
    case 'layoutMove': {
      const from = earlier.from ?? move.from
      const retag = mergePinFields(earlier.retag, move.retag)
      return { ...move, ...(from && { from }), ...(retag && { retag }) }
    }
    case 'layoutRetag':
      return { ...move, retag: mergePinFields(earlier, move.retag) }
  }
}

function retagAfter(earlier: LayoutOp, retag: LayoutRetag): LayoutOp {
  switch (earlier.op) {
    case 'layoutRemove':
      return earlier
    case 'layoutAdd':
      return applyRetag(earlier, retag)
    case 'layoutMove':
      return { ...earlier, retag: mergePinFields(earlier.retag, retag) }
    case 'layoutRetag':
      return { op: 'layoutRetag', key: earlier.key, ...mergePinFields(earlier, retag) }
  }
}
