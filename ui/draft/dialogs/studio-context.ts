/** What the studio tells the lists of changes about the course that they are shown over. */
import type { ShapeSelection } from '../../../course/draft/list/change-list'
import { type ShapeRowNamer, shapeRowNamer } from '../../../course/draft/list/shape-rows'
import type { PreparedSources } from '../../../course/sources/document/prepared-sources'
import type { CourseDraft } from '../course-draft'

export type StudioContext = {
  namer: ShapeRowNamer
  /** The course as the server has it. */
  storedSources?: PreparedSources
  /** Its map is there or being read, and tells what the draft's edits of shapes come to. */
  hasMap?: boolean
  /** Selects a changed shape on the map. */
  onSelect?: (selection: ShapeSelection) => void
}

/** Shapes go by what they are, and cannot be selected. */
export const noStudio: StudioContext = { namer: shapeRowNamer() }

/** How many changes the draft has; null until that is known. */
export function changeCount(draft: CourseDraft, { hasMap }: StudioContext): number | null {
  const isKnown = !hasMap || draft.map.cursor === 0 || draft.shapeChanges !== null
  return draft.loaded && isKnown ? draft.count + draft.unnamed : null
}
