import { randomInt } from 'node:crypto'
import type { DraftChange, LayoutOp } from '../../../course/draft/changes/draft-change'
import {
  isLayoutOp,
  layoutElementKey,
  resolveRenamedTarget,
} from '../../../course/draft/changes/layout-ops'

/** By which later changes name what stands on a hole. */
export const elementKeyOf = (change: LayoutOp) =>
  layoutElementKey(change) ?? (change.op === 'layoutAdd' ? change.ref : undefined)

/**
 * New drop zones and target pins have no day or label to be named by: they get a number. Hitting spots
 * of the same draft then play to them by that name.
 */
export function withElementKeys(changes: readonly DraftChange[]): DraftChange[] {
  const keys = new Map<string, string>()
  const named = changes.map((change): DraftChange => {
    if (change.op !== 'layoutAdd' || layoutElementKey(change)) return change
    const { kind, holeNumber, ref } = change
    const key = `${kind === 'pin' ? 'pin' : 'drop'}-${holeNumber}-${randomInt(1e12)}`
    if (ref) keys.set(ref, key)
    return { ...change, ref: key }
  })
  return named.map(change => (isLayoutOp(change) ? resolveRenamedTarget(change, keys) : change))
}
