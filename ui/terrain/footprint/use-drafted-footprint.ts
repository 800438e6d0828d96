import { useQuery } from '@tanstack/react-query'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import type { LatLon } from '../../../server/types/place'
import { useDraft } from '../../draft/use-draft'
import { isCanvasChange, withSurroundingsSetByHand } from '../surroundings/surroundings-choice'
import { footprintViewQuery } from '../terrain-queries'
import {
  canvasChange,
  type FootprintPlan,
  movedFootprint,
  planOfCanvasOp,
  samePlan,
  withMarginOf,
} from './footprint-plan'
import type { FootprintSubmission } from './footprint-submission'

export type DraftedFootprint = ReturnType<typeof useDraftedFootprint>

/** The footprint that the course gets from its draft, or else has, and the ways to change it. */
export function useDraftedFootprint(
  directoryId: string | null,
  stored: FootprintPlan | null,
  submission: FootprintSubmission,
) {
  const { changes, setSlot } = useDraft(draft => ({
    changes: draft.slot('terrain'),
    setSlot: draft.setSlot,
  }))
  const change = changes.find(isCanvasChange)
  const drafted = useMemo(() => change && planOfCanvasOp(change), [change])
  const resting = drafted ?? stored
  /** Of a drag under way. The draft learns of it at its end, as one step to undo. */
  const [dragged, setDragged] = useState<FootprintPlan | null>(null)

  const { data: view } = useQuery({
    ...footprintViewQuery(directoryId ?? ''),
    enabled: directoryId !== null && stored !== null,
  })
  /** What a move starts from, and what it is compared with. */
  const unmoved = useMemo(
    () => stored && withSurroundingsSetByHand(stored, view, changes),
    [stored, view, changes],
  )
  const movable = useMemo(
    // Surroundings that the draft's footprint took along may have been taken back since.
    () => (drafted && unmoved && view ? withMarginOf(unmoved, drafted) : (drafted ?? unmoved)),
    [drafted, unmoved, view],
  )

  const setPlan = (next: FootprintPlan) => {
    // The draft is emptied once the footprint is submitted, and a move meanwhile would be lost.
    if (submission.isPending) return
    submission.reset()
    const others = changes.filter(one => !isCanvasChange(one))
    if (unmoved && samePlan(next, unmoved)) return setSlot('terrain', others)
    setSlot('terrain', [...others, canvasChange(next, unmoved)])
  }
  const latest = useRef({ movable, setPlan })
  useEffect(() => {
    latest.current = { movable, setPlan }
  })
  const moveTo = useCallback((to: LatLon, isUnderWay = false) => {
    const next = movedFootprint(latest.current.movable, to)
    setDragged(isUnderWay ? next : null)
    if (!isUnderWay) latest.current.setPlan(next)
  }, [])

  return { change, resting, plan: dragged ?? resting, movable, setPlan, moveTo }
}
