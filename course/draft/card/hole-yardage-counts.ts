/** Counts the tees that have a yardage on each hole, as the draft leaves them. */

import type { CardChange } from '../changes/draft-change'
import { nameKey } from './card-drafts-from-changes'
import type { StoredCard } from './card-rows'

export type HoleYardageCount = { number: number; par: number | null; yardages: number }

const isPositive = (value: unknown) => typeof value === 'number' && value > 0

export function holeYardageCounts(
  holes: readonly HoleYardageCount[],
  card: StoredCard | null | undefined,
  changes: readonly CardChange[],
): readonly HoleYardageCount[] {
  if (!card || changes.length === 0) return holes
  const counts = new Map(holes.map(hole => [hole.number, { ...hole }]))
  const numberOf = new Map(card.holes.map(({ id, number }) => [id, number]))
  const count = (number: number | undefined, by: number) => {
    const hole = number === undefined ? undefined : counts.get(number)
    if (hole) hole.yardages = Math.max(0, hole.yardages + by)
  }

  const takenOff = new Set(
    changes.flatMap(change => (change.op === 'removeTee' ? [nameKey(change.name)] : [])),
  )
  // A combination has no yardages of its own.
  const countedTees = new Set<string>()
  const removedTees = new Set<string>()
  for (const { id, name, isCombo } of card.tees) {
    if (isCombo) continue
    if (name && takenOff.has(nameKey(name))) removedTees.add(id)
    else countedTees.add(id)
  }
  for (const { teeId, holeId, yardage } of card.yardages) {
    if (removedTees.has(teeId) && isPositive(yardage)) count(numberOf.get(holeId), -1)
  }

  for (const change of changes) {
    if (change.op === 'addHoles') {
      for (const { number, par } of change.holes) {
        counts.set(number, { number, yardages: counts.get(number)?.yardages ?? 0, par })
      }
    } else if (change.op === 'field' && change.table === 'holes' && change.field === 'par') {
      const hole = counts.get(numberOf.get(change.rowId) ?? 0)
      if (hole) hole.par = typeof change.value === 'number' ? change.value : null
    } else if (change.op === 'field' && change.table === 'hole_tees') {
      const row = card.yardages.find(({ id }) => id === change.rowId)
      if (change.field !== 'yardage' || !row || !countedTees.has(row.teeId)) continue
      const by = Number(isPositive(change.value)) - Number(isPositive(row.yardage))
      count(numberOf.get(row.holeId), by)
    } else if (
      (change.op === 'addTee' && !change.isCombo) ||
      (change.op === 'addYardages' && !removedTees.has(change.teeId))
    ) {
      for (const [hole, yards] of Object.entries(change.yardages ?? {})) {
        if (isPositive(yards)) count(Number(hole), 1)
      }
    }
  }
  return [...counts.values()].sort((a, b) => a.number - b.number)
}
