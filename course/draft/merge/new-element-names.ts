/** Finds another name for a new thing on a hole when two windows have given the same one. */
import type { DraftChange } from '../changes/draft-change'
import { layoutElementKey } from '../changes/layout-ops'
import type { DraftList } from '../content/draft-lists'

const keysOfAdded = (lists: readonly DraftList[]) =>
  lists.flat().flatMap(change => (change.op === 'layoutAdd' && layoutElementKey(change)) || [])

export function addedElementKeys(lists: readonly DraftList[], except: readonly DraftList[]) {
  const known = keysOfAdded(except)
  return new Set(keysOfAdded(lists).filter(key => !known.includes(key)))
}

const hittingSpot = /^Practice\b/

/**
 * Each window gives a new pin the next free day, and a new hitting spot the next number. Of two with one name
 * only one would be submitted. Which other days are free, only the course knows.
 */
export function underOwnName(change: DraftChange, taken: ReadonlySet<string>): DraftChange {
  const isTaken = (one: DraftChange) => taken.has(layoutElementKey(one) ?? '')
  if (change.op !== 'layoutAdd' || !isTaken(change)) return change
  if (change.kind === 'pin') return { ...change, pinDay: null }
  if (change.kind !== 'teeBox' || !hittingSpot.test(change.label ?? '')) return change
  let named = change
  for (let count = 2; isTaken(named); count++) {
    named = { ...change, label: `${change.label} (${count})` }
  }
  return named
}
