/** What the studio tells the lists of changes about the course that they are shown over. */
import type { ShapeSelection } from '../../../course/draft/list/change-list'
import { type ShapeRowNamer, shapeRowNamer } from '../../../course/draft/list/shape-rows'
import type { PreparedSources } from '../../../course/sources/document/document'

export type StudioContext = {
  namer: ShapeRowNamer
  /** The course as the server has it. */
  storedSources?: PreparedSources
  /** Selects a changed shape on the map. */
  onSelect?: (selection: ShapeSelection) => void
}

/** Shapes go by what they are, and cannot be selected. */
export const noStudio: StudioContext = { namer: shapeRowNamer() }
