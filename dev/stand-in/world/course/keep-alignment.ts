/** Keeps where players lined up a course's pictures, its map's shapes and the trees seen from above. */
import type { DraftChange } from '../../../../course/draft/changes/draft-change'
import type { MetreOffset } from '../../../../server/types/terrain-canvas'

export type Alignment = {
  shapes: MetreOffset | null
  imagery: Record<string, MetreOffset>
  canopy: MetreOffset | null
}

export const notAligned = (): Alignment => ({
  shapes: null,
  imagery: {},
  canopy: null,
})

export function keepAlignment(alignment: Alignment, change: DraftChange) {
  switch (change.op) {
    case 'surveyOffset':
      alignment.shapes = change.offset
      break
    case 'canopyOffset':
      alignment.canopy = change.offset
      break
    case 'overlayOffset':
      if (change.offset) alignment.imagery[change.overlay] = change.offset
      else delete alignment.imagery[change.overlay]
  }
}
