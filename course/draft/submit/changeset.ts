/** Puts together what a submitted draft sends. */

import { compactSourceEdits } from '../../sources/document/compact-source-edits'
import {
  addsMissingPointLists,
  editsOfGoneShapes,
  pruneSourceEdits,
} from '../../sources/document/fit-source-edits'
import type { PreparedSources, SourceEdit } from '../../sources/document/prepared-sources'
import { noSources } from '../../sources/document/sources-update'
import { alignedFrame } from '../../sources/trace/canvas-datum'
import type { CourseSources } from '../../sources/trace/sources-from-rows'
import { isSourceEdit, mapOpsOnly } from '../changes/change-keys'
import type { DraftChange, DraftLine } from '../changes/draft-change'
import type { DraftContent } from '../content/draft-content'
import { overruledChange } from '../content/draft-lines'
import { sourcesOfEdits, toRowEdits } from '../shapes/row-edits'
import { dropUnchangedMapEdits } from '../shapes/unchanged-map-edits'
import { withoutTeePadMoves } from '../shapes/untold-edits'
import { compactChanges } from './compact-changes'

export type PostedChange = {
  change: DraftChange
  /** The lines of the draft that it was made from. */
  lines: readonly DraftLine[]
}

/** Map changes come last, each once, and only where they change something. */
export function changesToPost(
  lines: readonly DraftLine[],
  overruled: DraftContent['overruled'],
  sources: PreparedSources | null,
): PostedChange[] {
  const edits = netMapEdits(lines, sources)
  const posted: DraftLine[] = [
    ...lines.filter(({ origin }) => origin.part !== 'map'),
    ...edits.map(
      (edit): DraftLine => ({
        change: overruledChange(edit, overruled),
        origin: { part: 'map' },
      }),
    ),
  ]
  return compactChanges(posted.map(({ change }) => change)).map(({ change, indexes }) => ({
    change,
    lines: indexes.map(index => posted[index]!),
  }))
}

function netMapEdits(
  lines: readonly DraftLine[],
  sources: PreparedSources | null,
): readonly SourceEdit[] {
  const made = lines.filter(({ origin }) => origin.part === 'map').map(({ change }) => change)
  const edits = compactSourceEdits(mapOpsOnly(made))
  if (!sources) return withoutTeePadMoves(edits)
  const changing = dropUnchangedMapEdits(sources, pruneSourceEdits(sources, edits))
  return withoutTeePadMoves(storedOutlinesFirst(sources, changing))
}

/**
 * A shape of another kind is a new one with the outline that the server has. Reshaped after that, the
 * outline has to be there before the shape; and the old shape goes last, or its outline goes with it.
 */
function storedOutlinesFirst(
  { pointLists }: PreparedSources,
  edits: readonly SourceEdit[],
): readonly SourceEdit[] {
  const stored = new Set(pointLists.map(({ id }) => id))
  const turnOf = (edit: SourceEdit) => {
    if (edit.op === 'points' && stored.has(edit.pointsId)) return 0
    return edit.op === 'remove' ? 2 : 1
  }
  return edits.toSorted((a, b) => turnOf(a) - turnOf(b))
}

/** Where somebody has deleted the shape that is changed, nobody could put the change anywhere. */
export function changesOfGoneShapes(
  posted: readonly PostedChange[],
  sources: PreparedSources,
): PostedChange[] {
  const gone = new Set<DraftChange>(
    editsOfGoneShapes(sources, mapOpsOnly(posted.map(({ change }) => change))),
  )
  return posted.filter(({ change }) => gone.has(change))
}

/** Says which additions would arrive without their outlines. */
export function missingPointListWarnings(
  posted: readonly PostedChange[],
  sources: PreparedSources | null,
): string[] {
  const edits = mapOpsOnly(posted.map(({ change }) => change))
  return addsMissingPointLists(sources ?? noSources, edits).map(
    ({ unitId, slot, missing }) =>
      `add ${unitId} into ${slot} names point lists it doesn't send: ${missing.join(', ')}`,
  )
}

/** Where the server's own trace is known, map changes name its rows and bring their part of it. */
export function withRows(
  changes: readonly DraftChange[],
  traced: CourseSources | null,
): { changes: readonly DraftChange[]; live?: CourseSources } {
  const edits = mapOpsOnly(changes)
  if (!traced || edits.length === 0) return { changes }
  const cut = sourcesOfEdits(traced, edits)
  // The edits were made on the map as this draft lines it up, and it will lie so once they are in.
  const survey = changes.find(change => change.op === 'surveyOffset')
  const restated = toRowEdits(edits, cut.sources, alignedFrame(cut.frame, survey?.offset))
  let next = 0
  return {
    changes: changes.map(change => (isSourceEdit(change) ? restated[next++]! : change)),
    live: cut,
  }
}
