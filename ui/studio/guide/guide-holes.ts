/** What the holes of a course's card and map have, with the draft's changes. */

import type { CardChange, DraftChange } from '../../../course/draft/draft-change'
import {
  type CheckedHole,
  checkHolePlacements,
  type HoleCheck,
} from '../../../course/draft/hole-checks'
import { holeYardageCounts } from '../../../course/draft/hole-yardage-counts'
import { applyHoleElementMoves } from '../../../course/layout/holes/hole-element-moves'
import type { EditableLayout, HoleLayout } from '../../../course/layout/records'
import type { HoleElementMove } from '../../../course/sources/golf/hole-element-move'
import type { OsmGolf } from '../../../course/sources/map/map-context'
import type {
  EditableCard,
  EditorInput,
  ReadyEditorRecord,
} from '../../../server/types/directory-course'

export function guideHoles(
  input: EditorInput | undefined,
  card: EditableCard | undefined,
  changes: readonly CardChange[],
): readonly CheckedHole[] {
  // A course without terrain has no map yet, but its card is there.
  const holes = input ? holesOfInput(input) : card ? holesOfCard(card) : []
  return holeYardageCounts(holes, card, changes)
}

const holesOfInput = ({ holes }: EditorInput) =>
  (holes ?? []).map(({ number, par, yardages }) => ({
    number,
    par: par || null,
    yardages: (yardages ?? []).filter(
      ({ yardage, scorecardYardage }) => (yardage ?? scorecardYardage ?? 0) > 0,
    ).length,
  }))

function holesOfCard({ holes, tees, yardages }: EditableCard) {
  const combos = new Set(tees.filter(tee => tee.isCombo).map(({ id }) => id))
  return holes.map(({ id, number, par }) => ({
    number,
    par: par || null,
    yardages: yardages.filter(
      row => row.holeId === id && (row.yardage ?? 0) > 0 && !combos.has(row.teeId),
    ).length,
  }))
}

export const expectedHoleCount = (card: readonly CheckedHole[], golf: OsmGolf | undefined) =>
  Math.max(0, card.length, ...(golf?.holes ?? []).map(({ number }) => number ?? 0))

/** The draft's own moves, as the layout builder takes them. */
function elementMoves(changes: readonly DraftChange[]): HoleElementMove[] {
  return changes.flatMap((change, index): HoleElementMove[] => {
    if (change.op === 'layoutMove') return [{ key: change.key, ...change.to }]
    if (change.op === 'layoutRemove') return [{ key: change.key, lon: 0, lat: 0, removed: true }]
    if (change.op !== 'layoutAdd') return []
    const { holeNumber, kind, label, pinDay, pinPosition, at } = change
    const added = {
      holeNumber,
      kind,
      ...(label && { label }),
      ...(pinDay && { pinDay }),
      ...(pinPosition && { pinPosition }),
    } as HoleElementMove['added']
    return [{ key: `draft-added-${index}`, ...at, added }]
  })
}

export function placementChecks({
  doc,
  shapes,
  golf,
  card,
  layoutChanges,
}: {
  doc: ReadyEditorRecord
  shapes: EditableLayout | undefined
  golf: OsmGolf
  card: readonly CheckedHole[]
  layoutChanges: readonly DraftChange[]
}): HoleCheck[] {
  const layouts = applyHoleElementMoves(
    shapes?.layouts ?? doc.layouts,
    elementMoves(layoutChanges),
    { ...doc.frame, canvasSizeMeters: doc.frame.canvasSize },
  )
  const fairways = shapes?.features
    .filter(({ surface, points }) => surface === 'fairway' && points.length >= 3)
    .map(({ points }) => points)
  return checkHolePlacements(
    { greens: golf.greens, fairways: fairways ?? golf.fairways },
    card,
    layouts as readonly HoleLayout[],
  )
}
