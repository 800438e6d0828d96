/** Keeps where players lined up a course's pictures and its map's shapes. Trees are never laid anew. */
import type { DraftChange } from '../../course/draft/draft-change'
import type { SourceUnit } from '../../course/sources/document/document'
import type { MetreOffset } from '../../server/types/terrain-canvas'

export type Alignment = {
  shapes: MetreOffset | null
  imagery: Record<string, MetreOffset>
  /** Pictures that players added. */
  pictures: SourceUnit[]
}

export const notAligned = (): Alignment => ({
  shapes: null,
  imagery: {},
  pictures: [],
})

export function keepAlignment(alignment: Alignment, change: DraftChange) {
  switch (change.op) {
    case 'surveyOffset':
      alignment.shapes = change.offset
      break
    case 'overlayOffset':
      alignment.imagery[change.overlay] = change.offset
      break
    case 'add': {
      const { unitId: id, slot, value } = change
      if (slot === 'referenceImages') alignment.pictures.push({ id, slot, value })
      break
    }
    case 'unit':
      alignment.pictures = alignment.pictures.map(picture =>
        picture.id === change.unitId ? { ...picture, value: change.value } : picture,
      )
      break
    case 'remove':
      alignment.pictures = alignment.pictures.filter(({ id }) => id !== change.unitId)
  }
}
