/** Which footprints the Terrain step compares, and what follows for the draft. */
import { useEffect, useState } from 'react'
import type { CanvasChange } from '../../../course/draft/draft-change'
import { type FootprintPlan, planOfCanvasOp, sameSquarePlan } from '../footprint/footprint-plan'
import { planKey } from '../terrain-queries'

/** Whether the draft gives the course another footprint than it has. */
export function isMovedFootprint(
  change: CanvasChange | undefined,
  stored: FootprintPlan | null,
): boolean {
  if (!change || !stored) return false
  const { from, widthMeters, lengthMeters, innerMeters } = change
  const isResized =
    !!from &&
    ((widthMeters ?? innerMeters) !== (from.widthMeters ?? from.innerMeters) ||
      (lengthMeters ?? innerMeters) !== (from.lengthMeters ?? from.innerMeters))
  return isResized || !sameSquarePlan(planOfCanvasOp(change), stored)
}

const settleMs = 400

/** The plan once it rests, so that a drag asks the server once for each pause. */
export function useSettledPlan(plan: FootprintPlan | null): {
  settled: FootprintPlan | null
  isSettling: boolean
} {
  const [settled, setSettled] = useState(plan)
  if (!settled && plan) setSettled(plan)
  const key = plan && planKey(plan)
  const isSettling = settled !== null && key !== planKey(settled)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the plan
  useEffect(() => {
    if (!isSettling) return
    const timer = setTimeout(() => setSettled(plan), settleMs)
    return () => clearTimeout(timer)
  }, [key, isSettling])
  return { settled: settled ?? plan, isSettling }
}
