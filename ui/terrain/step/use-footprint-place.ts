import { isFootprintMoved } from '../../../course/draft/content/footprint-blocker'
import type { CanvasPlan } from '../../../server/types/place'
import { useDraft } from '../../draft/use-draft'
import { type FootprintPlan, sameSquarePlan } from '../footprint/footprint-plan'
import { isCanvasChange } from '../surroundings/surroundings-choice'
import { planKey } from '../terrain-queries'
import { useSettledPlan } from './terrain-plans'

export type FootprintPlace = ReturnType<typeof useFootprintPlace>

/** Where a footprint lies: as the course has it, as the page shows it, and where it last came to rest. */
export function useFootprintPlace(
  footprint: { stored: FootprintPlan; plan: FootprintPlan },
  /** The course's own, as the surveys' answer has it. */
  answered: CanvasPlan | null | undefined,
) {
  const { plan } = footprint
  // The surveys' answer knows squares only.
  const stored =
    answered && !sameSquarePlan(answered, footprint.stored) ? answered : footprint.stored
  const { settled, isSettling } = useSettledPlan(plan)
  const resting = settled ?? plan
  const storedKey = planKey(stored)
  const isMoved = useDraft(draft => {
    const canvas = draft.slot('terrain').find(isCanvasChange)
    return canvas !== undefined && isFootprintMoved(canvas)
  })
  return {
    stored,
    /** Under a drag, where it is just now. */
    plan,
    resting,
    isSettling,
    /** By the draft, which learns of a drag at its end. */
    isMoved,
    isShownElsewhere: planKey(plan) !== storedKey,
    isRestingElsewhere: planKey(resting) !== storedKey,
  }
}
