/** What the holes of a course's card and map have, with the draft's changes. */

import {
  type CheckedHole,
  checkHolePlacements,
  type HoleCheck,
} from '../../../course/draft/card/hole-checks'
import { holeYardageCounts } from '../../../course/draft/card/hole-yardage-counts'
import type { CardChange, DraftChange } from '../../../course/draft/changes/draft-change'
import { isHoleOrder } from '../../../course/draft/content/draft-content'
import { newNumbersIn } from '../../../course/draft/merge/new-hole-numbers'
import type { HoleLayout, LayoutDocument } from '../../../course/layout/layout-document'
import { draftHoleLayouts } from '../../../course/live/live-layout'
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

export function placementChecks({
  doc,
  shapes,
  golf,
  card,
  layoutChanges,
}: {
  doc: ReadyEditorRecord
  shapes: LayoutDocument | undefined
  golf: OsmGolf
  card: readonly CheckedHole[]
  layoutChanges: readonly DraftChange[]
}): HoleCheck[] {
  const layouts = draftHoleLayouts(shapes?.layouts ?? doc.layouts, layoutChanges, doc.frame)
  const fairways = shapes?.features
    .filter(({ surface, points }) => surface === 'fairway' && points.length >= 3)
    .map(({ points }) => points)
  const numberOf = newNumbersIn(layoutChanges.findLast(isHoleOrder)?.order ?? [])
  return checkHolePlacements(
    { greens: golf.greens, fairways: fairways ?? golf.fairways },
    card,
    (layouts as readonly HoleLayout[]).map(hole => ({
      ...hole,
      holeNumber: numberOf(hole.holeNumber),
    })),
  )
}
