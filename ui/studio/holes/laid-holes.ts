/** The holes as the step shows them: with the draft's edits, and yardages that fit them. */
import type { CardDrafts, CardRowLabels } from '../../../course/draft/card/card-rows'
import {
  applyLayoutOps,
  type LayoutEdits,
  sortedHoleNumbers,
} from '../../../course/draft/card/hole-edits'
import { parseNewYardageRef } from '../../../course/draft/changes/card-draft-keys'
import type { LocalProjection } from '../../../course/layout/holes/hole-measures'
import { measuredYardages } from '../../../course/layout/holes/measured-yardages'
import type { LayoutHole } from '../../../server/types/directory-course'

/**
 * Reads the holes of one layout again and again, while one of them is dragged: a hole that stays as
 * it is remains the same record, and only the others are measured.
 */
export function createHoleReader(stored: readonly LayoutHole[], projection: LocalProjection) {
  const numbers = sortedHoleNumbers(stored)
  const byNumber = new Map(stored.map(hole => [hole.holeNumber, hole]))
  let before = new Map<number, { text: string; hole: LayoutHole }>()

  return (order: readonly number[], edits: LayoutEdits): LayoutHole[] => {
    const moved = new Set([...edits.moves.map(({ key }) => key), ...edits.removed])
    const added = new Set(edits.added.map(({ holeNumber }) => holeNumber))
    const now: typeof before = new Map()
    const groundOf = (hole: LayoutHole) => order[numbers.indexOf(hole.holeNumber)]!
    const laid = applyLayoutOps(stored, numbers, order, edits).map(hole => {
      const ground = byNumber.get(groundOf(hole))!
      const isTouched =
        added.has(ground.holeNumber) ||
        ground.par !== hole.par ||
        ground.elements.some(({ key }) => moved.has(key))
      const text = JSON.stringify([ground.holeNumber, isTouched, hole.elements])
      const known = before.get(hole.holeNumber)
      const shown =
        known?.text === text
          ? known.hole
          : isTouched
            ? { ...hole, yardages: measuredYardages(hole, projection) }
            : hole
      now.set(hole.holeNumber, { text, hole: shown })
      return shown
    })
    before = now
    return laid
  }
}

/** With the pars and yardages that the draft gives them on the card. */
export function withCardEdits(
  holes: readonly LayoutHole[],
  editedCells: CardDrafts,
  { holeNumbers, teeNames, yardageRows }: CardRowLabels,
): readonly LayoutHole[] {
  const edited = new Map(holes.map(hole => [hole.holeNumber, hole]))
  for (const { table, rowId, field, value } of editedCells.values()) {
    const row = yardageRows.get(rowId) ?? parseNewYardageRef(rowId)
    const { holeId = rowId, teeId = '' } = row ?? {}
    const hole = edited.get(holeNumbers.get(holeId) ?? 0)
    if (!hole || typeof value !== 'number') continue
    const tee = teeNames.get(teeId)
    if (table === 'holes' && field === 'par') edited.set(hole.holeNumber, { ...hole, par: value })
    else if (field === 'yardage' && tee) {
      const cardYardages = { ...hole.cardYardages, [tee]: value }
      edited.set(hole.holeNumber, { ...hole, cardYardages })
    }
  }
  return [...edited.values()]
}
