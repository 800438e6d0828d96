import { mapOpsOnly } from '../../course/draft/changes/change-keys'
import type { DraftChange } from '../../course/draft/changes/draft-change'
import { isGone } from '../../course/draft/merge/mine-over-theirs'
import { editsOfGoneShapes } from '../../course/sources/document/fit-source-edits'
import type { CourseDraft } from './course-draft'

/** Those that clash with a deletion: nobody could put them anywhere. */
export function changesOfGone({
  conflicts,
  mapSources,
  rowLabels,
}: Pick<CourseDraft, 'conflicts' | 'mapSources' | 'rowLabels'>): ReadonlySet<DraftChange> {
  const edits = mapOpsOnly(conflicts.map(({ line }) => line.change))
  const others = conflicts.flatMap(({ line: { change }, current }) =>
    isGone(change, current, rowLabels) ? change : [],
  )
  return new Set([...(mapSources ? editsOfGoneShapes(mapSources, edits) : []), ...others])
}
