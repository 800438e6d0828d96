import type { AlignEdits } from '../../../course/draft/content/draft-lists'
import type { Frame } from '../../../course/geometry/frame'
import type { MetreOffset } from '../../../server/types/terrain-canvas'
import { useDraft } from '../../draft/use-draft'
import { useCanopyOffset } from '../trees/planting/canopy-trees'
import { canopyChange, surveyChange } from './align-changes'
import type { ShapeLayerId } from './align-looks'

export type ShapeOffsets = ReturnType<typeof useShapeOffsets>

const notMoved: MetreOffset = { x: 0, y: 0 }

/** How far the map's shapes and the canopy's trees are moved: in the course, and by the draft. */
export function useShapeOffsets(courseId: string, { osmShiftMeters }: Frame, align: AlignEdits) {
  const { setSurveyOffset, setCanopyOffset } = useDraft(draft => ({
    setSurveyOffset: draft.setSurveyOffset,
    setCanopyOffset: draft.setCanopyOffset,
  }))
  const { data: canopy } = useCanopyOffset(courseId)
  const stored = { shapes: osmShiftMeters ?? notMoved, canopy: canopy?.laid ?? notMoved }
  return {
    stored,
    now: {
      shapes: align.survey?.offset ?? stored.shapes,
      canopy: align.canopy?.offset ?? stored.canopy,
    },
    hasCanopy: canopy?.stored !== false,
    move(layer: ShapeLayerId, to: MetreOffset) {
      if (layer === 'shapes') setSurveyOffset(surveyChange(to, osmShiftMeters))
      else setCanopyOffset(canopyChange(to, canopy?.player ?? null, stored.canopy))
    },
  }
}
